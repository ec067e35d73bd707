// Rooms: public ones with a name, and the private one of two users.
#pragma once

#include "client_server_protocol/Message.h"
#include "common/TimeRange.h"
#include "model/SizeLimits.h"
#include "model/rooms/RoomSet.h"
#include "model/rooms/UserToRoomRelationSet.h"

namespace client_server_protocol {

REQUEST(RoomsByRoomIdsRequest, (FlatSet<qint64>, roomIds));
BARE_RESPONSE(RoomsByRoomIdsResponse, (RoomSet, rooms), (UserToRoomRelationSet, userToRoomRelations));

REQUEST(CreatePublicRoomRequest, (QString, roomName, .limit = RoomNameLimit));
RESPONSE(CreatePublicRoomResponse, (qint64, createdRoomId, .initial = -1));

// Refused if the requester and the user have a private room already.
REQUEST(CreatePrivateRoomRequest, (qint64, userId));
RESPONSE(CreatePrivateRoomResponse, (qint64, createdRoomId, .initial = -1, .isOptional = true));

// Takes over the members, not the messages.
REQUEST(ClonePublicRoomRequest, (qint64, roomIdToBeCloned),
        (QString, clonedRoomName, .limit = RoomNameLimit));
RESPONSE(ClonePublicRoomResponse, (qint64, createdRoomId, .initial = -1));

REQUEST(RenamePublicRoomRequest, (qint64, roomId), (QString, roomName, .limit = RoomNameLimit));
RESPONSE(RenamePublicRoomResponse);

REQUEST(DeleteRoomRequest, (qint64, roomId));
RESPONSE(DeleteRoomResponse);

// Deletes the discussions that began in a time range, or those of at least some age.
class ClearChatHistoryRequest : public Request
{
    REQUEST_FIELDS(ClearChatHistoryRequest, (qint64, roomId),
                   (qint64, topLevelTextMessageMinAgeInMillis, .initial = -1, .isHidden = true),
                   (TimeRange, topLevelTextMessageCreatedTimeRange))

public:
    ClearChatHistoryRequest(qint32 requestId, qint64 roomId, qint64 minAgeInMillis)
        : ClearChatHistoryRequest(requestId, roomId, minAgeInMillis, TimeRange())
    {
    }
    ClearChatHistoryRequest(qint32 requestId, qint64 roomId, const TimeRange& createdTimeRange)
        : ClearChatHistoryRequest(requestId, roomId, -1, createdTimeRange)
    {
    }

    // An age is counted back from now. Null unless the request has exactly one of the two.
    TimeRange toLocalTimeTopLevelTextMessageCreatedTimeRange() const;

private:
    // With an age, the list has a range of zeros that means nothing.
    QString finishReading() override
    {
        if (m_topLevelTextMessageMinAgeInMillis != -1)
            m_topLevelTextMessageCreatedTimeRange = TimeRange();
        return QString();
    }
};
RESPONSE(ClearChatHistoryResponse);

REQUEST(SetAutoAddNewUsersToRoomRequest, (qint64, roomId), (bool, autoAddNewUsersToRoom));
RESPONSE(SetAutoAddNewUsersToRoomResponse);

REQUEST(SetCanUsersSelfAddToRoomRequest, (qint64, roomId), (bool, canUsersSelfAddToRoom));
RESPONSE(SetCanUsersSelfAddToRoomResponse);

REQUEST(SetCanUsersSelfRemoveFromRoomRequest, (qint64, roomId), (bool, canUsersSelfRemoveFromRoom));
RESPONSE(SetCanUsersSelfRemoveFromRoomResponse);

} // namespace client_server_protocol
