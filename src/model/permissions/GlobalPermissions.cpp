#include "model/permissions/GlobalPermissions.h"

namespace {

PermissionState grantedIf(bool isAllowed)
{
    return isAllowed ? PermissionState::Granted : PermissionState::Denied;
}

// Older files hold two Bools, from the time when only the creating of rooms could be forbidden.
bool readOlderForm(const QByteArray& bytes, GlobalPermissions* permissions)
{
    ArgReader reader(bytes);
    if (!reader.hasNext() || reader.argTypeOfNext() != ArgType::Bool)
        return false;
    GlobalPermissions result = GlobalPermissions::allGranted();
    result.m_canCreatePrivateRoom = grantedIf(reader.nextBool());
    result.m_canCreatePublicRoom = grantedIf(reader.nextBool());
    if (reader.hasError())
        return false;
    *permissions = result;
    return true;
}

} // namespace

bool GlobalPermissions::fromByteArray(const QByteArray& bytes, GlobalPermissions* permissions)
{
    return readOlderForm(bytes, permissions) || readStates(bytes, permissions);
}

GlobalPermissions GlobalPermissions::fromByteArray(const QByteArray& bytes)
{
    GlobalPermissions permissions;
    fromByteArray(bytes, &permissions);
    return permissions;
}
