// Permissions are decided in levels. The basic ones hold for the whole server, the specific ones for a room,
// and the personal ones for a user.
#pragma once

#include "client_server_protocol/Message.h"
#include "model/permissions/GlobalPermissions.h"
#include "model/permissions/RoomPermissions.h"

namespace client_server_protocol {

REQUEST(BasicGlobalPermissionsRequest);
BARE_RESPONSE(BasicGlobalPermissionsResponse, (GlobalPermissions, basicGlobalPermissions));
REQUEST(SetBasicGlobalPermissionsRequest, (GlobalPermissions, basicGlobalPermissions));
RESPONSE(SetBasicGlobalPermissionsResponse);
EVENT(BasicGlobalPermissionsChangedEvent, (GlobalPermissions, basicGlobalPermissions));

REQUEST(BasicPublicRoomPermissionsRequest);
BARE_RESPONSE(BasicPublicRoomPermissionsResponse, (RoomPermissions, basicPublicRoomPermissions));
REQUEST(SetBasicPublicRoomPermissionsRequest, (RoomPermissions, basicPublicRoomPermissions));
RESPONSE(SetBasicPublicRoomPermissionsResponse);
EVENT(BasicPublicRoomPermissionsChangedEvent, (RoomPermissions, basicPublicRoomPermissions));

REQUEST(BasicPrivateRoomPermissionsRequest);
BARE_RESPONSE(BasicPrivateRoomPermissionsResponse, (RoomPermissions, basicPrivateRoomPermissions));
REQUEST(SetBasicPrivateRoomPermissionsRequest, (RoomPermissions, basicPrivateRoomPermissions));
RESPONSE(SetBasicPrivateRoomPermissionsResponse);
EVENT(BasicPrivateRoomPermissionsChangedEvent, (RoomPermissions, basicPrivateRoomPermissions));

REQUEST(SetSpecificRoomPermissionsRequest, (qint64, roomId), (RoomPermissions, specificRoomPermissions));
RESPONSE(SetSpecificRoomPermissionsResponse);

REQUEST(SetPersonalGlobalPermissionsRequest, (qint64, userId),
        (GlobalPermissions, personalGlobalPermissions));
RESPONSE(SetPersonalGlobalPermissionsResponse);

REQUEST(SetPersonalRoomPermissionsRequest, (qint64, userId, .isLoggedAfterNext = true), (qint64, roomId),
        (RoomPermissions, personalRoomPermissions));
RESPONSE(SetPersonalRoomPermissionsResponse);

} // namespace client_server_protocol
