// What a call to SQLite returned, and the one way in which that becomes a DataLayerException.
#pragma once

#include <QString>

#include <source_location>

class SQLiteResultCode
{
public:
    explicit SQLiteResultCode(int code) : m_code(code) {}

    bool isError() const;

    // SQLite's fixed text for the code, which never quotes a stored value. Empty without an error.
    QString errorString() const;

    // The subject, a path or an SQL text, follows the error's text.
    void throwIfError(const QString& subject = QString(),
                      std::source_location caller = std::source_location::current()) const;

private:
    int m_code;
};

[[noreturn]] void throwDataLayerException(const QString& message,
                                          std::source_location caller = std::source_location::current());
