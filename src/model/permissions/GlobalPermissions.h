// What a user may do outside any room. The server has a basic set, and each user a personal one on top of it.
#pragma once

#include "model/permissions/PermissionSet.h"

struct GlobalPermissions : PermissionSet<GlobalPermissions>
{
    PermissionState m_canCreatePrivateRoom;
    PermissionState m_canCreatePublicRoom;
    PermissionState m_canSeeOtherUsersPropertiesPersonalDetails;
    PermissionState m_canChangePassword;
    PermissionState m_uiCanSeeTaskBoard;
    PermissionState m_uiCanSeeMeetingBoard;
    PermissionState m_canRenewWebApiAccessToken;

    FIELDS(m_canCreatePrivateRoom, m_canCreatePublicRoom, m_canSeeOtherUsersPropertiesPersonalDetails,
           m_canChangePassword, m_uiCanSeeTaskBoard, m_uiCanSeeMeetingBoard, m_canRenewWebApiAccessToken)

    // Unreadable bytes are logged. They leave the set untouched, or give one that is all Inherited.
    static bool fromByteArray(const QByteArray& bytes, GlobalPermissions* permissions);
    static GlobalPermissions fromByteArray(const QByteArray& bytes);
};

class GlobalPermissionsChain : public PermissionSetChain<GlobalPermissions>
{
public:
    void append(const GlobalPermissions& permissions) { m_levels.append({permissions, false}); }
};
