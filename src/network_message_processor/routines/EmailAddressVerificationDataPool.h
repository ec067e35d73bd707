// The codes that were mailed to people who want to register. They live for a few minutes, in memory only.
// Using a code does not spend it, and wrong guesses are not counted: it has 64 bits.
#pragma once

#include "common/Secret.h"

#include <QDeadlineTimer>
#include <QHash>

#include <list>

class EmailAddressVerificationDataPool
{
public:
    // Anybody can ask for codes. Beyond this many the oldest go before their time.
    static constexpr qsizetype Capacity = 100'000;

    explicit EmailAddressVerificationDataPool(int lifetimeMs) : m_lifetimeMs(lifetimeMs) {}

    // Gives a new code, which replaces those for the same name and for the same address.
    QString insert(const QString& userName, const QString& emailAddress);

    // All three are compared exactly.
    bool isValid(const QString& userName, const QString& emailAddress, const QString& verificationCode) const;

private:
    Q_DISABLE_COPY_MOVE(EmailAddressVerificationDataPool)

    struct Entry
    {
        QString m_userName;
        QString m_emailAddress;
        Secret<QString> m_verificationCode;
        QDeadlineTimer m_expiry;
    };
    using Position = std::list<Entry>::iterator;

    void remove(Position entry);

    const int m_lifetimeMs;
    std::list<Entry> m_entries; // the oldest first
    QHash<QString, Position> m_entryByUserName;
    QHash<QString, Position> m_entryByEmailAddress;
};
