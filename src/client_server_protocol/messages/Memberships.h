// Who belongs to which room, and what a member has set for a room of his.
#pragma once

#include "client_server_protocol/Message.h"
#include "model/rooms/UsersToRoomsChart.h"

namespace client_server_protocol {

// Everything that the requester may see of users, rooms and memberships. The chart comes back null if it
// still has the checksum that the client names.
REQUEST(UsersToRoomsChartRequest, (QByteArray, slaveChartChecksum, .limit = SizeLimit::OnlyCompared));
BARE_RESPONSE(UsersToRoomsChartResponse, (UsersToRoomsChart, chart));

REQUEST(AddUserToPublicRoomRequest, (qint64, userId), (qint64, roomId));
RESPONSE(AddUserToPublicRoomResponse);

REQUEST(AddUserToPublicRoomsRequest, (qint64, userId), (FlatSet<qint64>, roomIds));
RESPONSE(AddUserToPublicRoomsResponse, (QList<qint64>, userAddedToRoomIds));

REQUEST(RemoveUserFromPublicRoomRequest, (qint64, userId), (qint64, roomId));
RESPONSE(RemoveUserFromPublicRoomResponse);

REQUEST(SetPublicRoomModeratorRequest, (qint64, roomId), (qint64, targetUserId), (bool, isModerator));
RESPONSE(SetPublicRoomModeratorResponse);

REQUEST(SetRoomArchivedRequest, (qint64, roomId), (bool, isRoomArchived, .readIf = exactly<3>));
RESPONSE(SetRoomArchivedResponse);

REQUEST(SetRoomPinnedRequest, (qint64, roomId), (bool, isRoomPinned, .readIf = exactly<3>));
RESPONSE(SetRoomPinnedResponse);

REQUEST(SetRoomNotificationsMutedRequest, (qint64, roomId),
        (bool, isRoomNotificationsMuted, .readIf = exactly<3>));
RESPONSE(SetRoomNotificationsMutedResponse);

} // namespace client_server_protocol
