#include "engine/permissions/UserRules.h"

#include "engine/permissions/Denials.h"
#include "model/users/User.h"

Permission mayAdminister(const Asker& asker)
{
    return asker.isActiveAdmin() ? Permission::granted() : Permission::denied("Admin rights required");
}

Permission maySearchUsers(const Asker& asker)
{
    const GlobalPermissions permissions = asker.globalPermissions();
    return Permission::grantedIf(permissions.m_canCreatePrivateRoom.isGranted()
                                 || permissions.m_canCreatePublicRoom.isGranted());
}

Permission maySeeOtherUsersPersonalDetails(const Asker& asker)
{
    return Permission::grantedIf(
        asker.globalPermissions().m_canSeeOtherUsersPropertiesPersonalDetails.isGranted());
}

Permission mayRenewWebApiAccessToken(const Asker& asker, qint64 targetUserId)
{
    if (asker.isActiveAdmin())
        return Permission::granted();
    return Permission::grantedIf(targetUserId == asker.userId()
                                 && asker.globalPermissions().m_canRenewWebApiAccessToken.isGranted());
}

Permission maySetUserPassword(const Asker& asker, qint64 targetUserId)
{
    if (asker.isActiveAdmin())
        return Permission::granted();
    if (targetUserId != asker.userId())
        return Permission::denied();

    const User target = asker.findUser(targetUserId);
    if (target.isNull())
        return Permission::denied();
    return Permission::grantedIf(target.m_properties.m_isUserForcedToChangeItsPassword
                                 || asker.globalPermissions().m_canChangePassword.isGranted());
}

Permission mayUpdateUserProfile(const Asker& asker, qint64 targetUserId)
{
    const User target = asker.findUser(targetUserId);
    if (target.isNull())
        return denials::noSuchUser(targetUserId);
    if (target.m_status == UserStatus::DeletionInProgress)
        return Permission::denied("User deletion is in progress.");
    return Permission::grantedIf(targetUserId == asker.userId() || asker.isActiveAdmin());
}

Permission maySetUserAdminRole(const Asker& asker, qint64 targetUserId, bool isAdmin)
{
    if (!asker.isActiveAdmin())
        return Permission::denied();
    if (targetUserId == asker.userId())
        return Permission::denied("You can't enable or disable the admin role for yourself.");

    const User target = asker.findUser(targetUserId);
    if (target.isNull())
        return denials::noSuchUser(targetUserId);
    if (target.m_isAdmin == isAdmin)
        return Permission::denied(QString("The user already is %1 admin").arg(isAdmin ? "" : "not"));
    return Permission::granted();
}

Permission maySetUserStatus(const Asker& asker, qint64 targetUserId,
                            const FlatSet<UserStatus>& allowedCurrentStatuses, UserStatus newStatus)
{
    if (!asker.isActiveAdmin())
        return Permission::denied();
    if (targetUserId == asker.userId())
        return Permission::denied("You can't set user status for yourself.");

    const User target = asker.findUser(targetUserId);
    if (target.isNull())
        return denials::noSuchUser(targetUserId);
    if (!allowedCurrentStatuses.contains(target.m_status))
        return Permission::denied("Wrong current UserStatus: " + target.m_status.name());
    if (!target.m_status.isTransitionAllowed(newStatus)) {
        return Permission::denied(QString("Wrong user status transition for user %1: from %2 to %3")
                                      .arg(target.displayName(), target.m_status.name(), newStatus.name()));
    }
    return Permission::granted();
}
