// Who may administer the server, and who may see and change accounts.
#pragma once

#include "common/FlatSet.h"
#include "engine/permissions/Asker.h"
#include "model/users/UserStatus.h"

Permission mayAdminister(const Asker& asker);

Permission maySearchUsers(const Asker& asker);
Permission maySeeOtherUsersPersonalDetails(const Asker& asker);

// An administrator does these for anybody, everybody else at most for himself.
Permission mayRenewWebApiAccessToken(const Asker& asker, qint64 targetUserId);
Permission maySetUserPassword(const Asker& asker, qint64 targetUserId);
Permission mayUpdateUserProfile(const Asker& asker, qint64 targetUserId);

// An administrator does these for anybody but himself, so that he cannot leave the server without one.
Permission maySetUserAdminRole(const Asker& asker, qint64 targetUserId, bool isAdmin);
Permission maySetUserStatus(const Asker& asker, qint64 targetUserId,
                            const FlatSet<UserStatus>& allowedCurrentStatuses, UserStatus newStatus);
