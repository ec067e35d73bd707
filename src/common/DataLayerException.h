// What the database layer throws when a call to SQLite fails; nothing else in the server throws. It is
// caught around each event and each pool task, so a failure ends that piece of work and not the process.
#pragma once

#include <QString>

#include <stdexcept>

class DataLayerException : public std::runtime_error
{
public:
    // The location is a function's signature, ":" and the line. what() is the message alone.
    DataLayerException(const QString& location, const QString& message);

    QString toString() const;

private:
    QString m_location;
};
