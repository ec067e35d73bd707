// One of the accounts that an administrator creates from a list.
#pragma once

#include "model/users/UserProperties.h"
#include "model/users/UserStatus.h"

struct UserToImport : ListRecord<UserToImport>
{
    static constexpr Unreadable unreadable = Unreadable::LogsNothing;

    QString m_userName;
    Secret<QString> m_password;
    UserStatus m_userStatus = UserStatus::Active;
    bool m_isAdmin = false;
    UserProperties m_properties;
    FlatSet<qint64> m_regularInRooms; // the ids of public rooms
    FlatSet<qint64> m_moderatorInRooms;

    FIELDS(m_userName, m_password, m_userStatus, m_isAdmin, m_properties, m_regularInRooms,
           m_moderatorInRooms)

    QString toString() const;
};
