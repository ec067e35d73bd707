// Accounts: finding them, and what administrators do with them.
#pragma once

#include "client_server_protocol/Message.h"
#include "model/SizeLimits.h"
#include "model/users/User.h"
#include "model/users/UserProperties.h"
#include "model/users/UserSet.h"
#include "model/users/UserStatus.h"

// One of the accounts that an administrator creates from a list.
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

namespace client_server_protocol {

REQUEST(UsersByUserIdsRequest, (FlatSet<qint64>, userIds));
BARE_RESPONSE(UsersByUserIdsResponse, (UserSet, users));

REQUEST(SearchUserRequest, (QString, searchPhrase, .limit = SizeLimit::OnlyCompared));
BARE_RESPONSE(SearchUserResponse, (QList<User>, foundUsers, .sizeAs = "size()"));

REQUEST(CreateUserRequest, (QString, userName, .limit = SizeLimit::JudgedByHandler),
        (Secret<QString>, password, .sizeAs = "length()", .limit = SizeLimit::JudgedByHandler),
        (UserProperties, userProperties, .isOptional = true, .limit = ProfileLimit));
RESPONSE(CreateUserResponse, (User, createdUser));

// Of an entry that is too large only the log tells: the others are imported.
REQUEST(ImportUsersRequest,
        (QList<UserToImport>, usersToImport, .sizeAs = "size()", .limit = SizeLimit::JudgedByHandler));
RESPONSE(ImportUsersResponse);

REQUEST(SetUserNameRequest, (qint64, userId), (QString, userName, .limit = SizeLimit::JudgedByHandler));
RESPONSE(SetUserNameResponse, (qint64, userId));

REQUEST(SetUserPasswordRequest, (qint64, userId),
        (Secret<QString>, currentPassword, .sizeAs = "length()", .limit = SizeLimit::OnlyCompared),
        (Secret<QString>, newPassword, .sizeAs = "length()", .limit = SizeLimit::JudgedByHandler));
RESPONSE(SetUserPasswordResponse, (qint64, userId));

REQUEST(ForceUserToChangeItsPasswordRequest, (qint64, userId));
RESPONSE(ForceUserToChangeItsPasswordResponse, (qint64, userId),
         (Secret<QString>, newTemporaryPassword, .sizeAs = "length()"));

REQUEST(SetUserProfileFieldsRequest, (qint64, userId),
        (UserProperties, userProfileFields, .limit = ProfileLimit));
RESPONSE(SetUserProfileFieldsResponse);

REQUEST(SetUserAdminRoleRequest, (qint64, userId), (bool, isAdmin));
RESPONSE(SetUserAdminRoleResponse);

REQUEST(SetUserStatusRequest, (qint64, userId), (UserStatus, userStatus));
RESPONSE(SetUserStatusResponse);

} // namespace client_server_protocol
