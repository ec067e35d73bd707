// An account. The null user stands for "no such user" wherever one is looked up.
//
//     User::of(id, name, User::passwordHash(password), UserStatus::Active, isAdmin, properties, now, now)
#pragma once

#include "model/users/UserProperties.h"
#include "model/users/UserStatus.h"

struct User : ListRecord<User>
{
    qint64 m_userId = 0;
    QString m_userName;
    Secret<QString> m_passwordHash; // is in the byte form: clear it before a user goes to a client
    UserStatus m_status = UserStatus::Active;
    bool m_isAdmin = false;
    UserProperties m_properties;
    qint64 m_createdUtcMillis = 0;
    qint64 m_lastModifiedUtcMillis = 0;

    FIELDS(m_userId, m_userName, m_passwordHash, m_status, m_isAdmin, m_properties, m_createdUtcMillis,
           m_lastModifiedUtcMillis)

    // The form in which a password is stored and compared: SHA-1 in lower-case hex. Existing databases hold
    // it, so it has no salt.
    static QString passwordHash(const QString& password);

    // The nickname, else the first and the last name, else the user name.
    QString displayName() const;
    QString displayNameWithUserName() const;

    QString toString() const;
};

Q_DECLARE_TYPEINFO(User, Q_RELOCATABLE_TYPE);

inline qint64 primaryKey(const User& user)
{
    return user.m_userId;
}
