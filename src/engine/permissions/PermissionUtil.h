// What a user may do in the end: the basic, the room's and the personal permissions folded into one set.
// Every permission of a result is Granted or Denied, never Inherited.
#pragma once

#include "model/permissions/GlobalPermissions.h"
#include "model/permissions/RoomPermissions.h"

class Engine;

namespace PermissionUtil {

// Nothing for a user who is unknown or not active, else everything for an administrator.
GlobalPermissions finalPersonalGlobalPermissions(qint64 userId, const Engine* engine);

// Likewise, and nothing for anybody who is not a member. Only a public room has levels above the basic one,
// and they do not bind its moderators.
RoomPermissions finalPersonalRoomPermissions(qint64 userId, qint64 roomId, const Engine* engine);

// Denies what no level has decided, and what is of no use without another permission that is denied.
GlobalPermissions consistentForPermissionWatchers(const GlobalPermissions& permissions);
RoomPermissions consistentForPermissionWatchers(const RoomPermissions& permissions);

} // namespace PermissionUtil
