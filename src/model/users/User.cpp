/*
 * Derives the texts that stand for a user: the stored form of a password, the names shown to
 * people and the line for the log.
 */
#include "model/users/User.h"

#include "common/Sha1.h"

QString User::passwordHash(const QString& password)
{
    return QString::fromLatin1(Sha1::hash(password.toUtf8()).toHex());
}

QString User::displayName() const
{
    const QString nickname = m_properties.m_nickname.trimmed();
    if (!nickname.isEmpty())
        return nickname;
    // The outer trim removes the joining space when one of the two names is missing, so a lone
    // last name does not begin with a blank.
    const QString fullName =
        (m_properties.m_firstName.trimmed() + ' ' + m_properties.m_lastName.trimmed()).trimmed();
    return fullName.isEmpty() ? m_userName : fullName;
}

QString User::displayNameWithUserName() const
{
    const QString name = displayName();
    // A user without nickname and full name is shown once, not as "anna (anna)".
    return name == m_userName ? name : name + " (" + m_userName + ')';
}

QString User::toString() const
{
    // The password hash is left out on purpose of this list of fields; keep it out of logs.
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_isNull))
        .append(LOG_PAIR(m_userId))
        .append(LOG_PAIR(m_userName))
        .append(LOG_PAIR(m_status.name()))
        .append(LOG_PAIR(m_isAdmin))
        .append(LOG_PAIR(m_properties))
        .append(LOG_PAIR(m_createdUtcMillis))
        .append(LOG_PAIR(m_lastModifiedUtcMillis))
        .toString();
}
