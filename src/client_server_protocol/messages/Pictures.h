// The pictures of users and rooms. A client compares checksums first, then asks for single pictures, and
// gets one only if it is not the one that it has. An empty picture asks to delete it.
#pragma once

#include "client_server_protocol/Message.h"
#include "client_server_protocol/MessageValues.h"
#include "model/SizeLimits.h"
#include "model/rooms/RoomPicture.h"
#include "model/users/UserPicture.h"

namespace client_server_protocol {

class PictureStatus : public EnumValue<PictureStatus>
{
public:
    enum Value : qint8 { StatusNotFound, StatusNotModified, CreatedOrUpdated };
    static constexpr const char* unknownNumberText = "Unexpected statusValue:";
    static constexpr const char* unnamedValueText = "Unexpected status:";
    static constexpr EnumRow rows[] = {
        {StatusNotFound, "StatusNotFound"},
        {StatusNotModified, "StatusNotModified"},
        {CreatedOrUpdated, "CreatedOrUpdated"},
    };

    PictureStatus(Value value = StatusNotModified) : EnumValue(value) {}
};

// What the answers for the picture of a user and of a room have in common.
class PictureResponse : public BareResponse
{
public:
    using Status = PictureStatus;
    static Status castToStatus(qint8 number) { return Status::fromInt(number); }
    static QString displayName(Status status) { return status.name(); }

protected:
    using BareResponse::BareResponse;
};

REQUEST(UserPicturesChecksumRequest);
BARE_RESPONSE(UserPicturesChecksumResponse, (QByteArray, byMutualRoomsUserPicturesChecksum),
              (QByteArray, allUserPicturesChecksum, .readIf = atLeast<3>));

REQUEST(UserPictureRequest, (qint64, userId), (qint64, userPictureLastModifiedUtcMillis));

class UserPictureResponse : public PictureResponse
{
    ANY_RESPONSE_FIELDS(UserPictureResponse, PictureResponse,
                        (PictureStatus, status, .label = "displayName(m_status)"), (qint64, userId),
                        (UserPicture, userPicture))
};

REQUEST(SetUserPictureRequest, (qint64, userId),
        (QByteArray, userPictureData, .sizeAs = "size()", .limit = PictureLimit),
        (UserPictureProperties, userPictureProperties));
RESPONSE(SetUserPictureResponse);
EVENT(UserPictureChangedEvent, (UserPicture, userPicture));

REQUEST(UserThumbnailsRequest, (FlatSet<qint64>, userIds, .sizeAs = "size()"));
BARE_RESPONSE(UserThumbnailsResponse, (UserThumbnails, userThumbnails, .sizeAs = "count()"));

REQUEST(RoomPicturesChecksumRequest);
BARE_RESPONSE(RoomPicturesChecksumResponse, (QByteArray, roomPicturesChecksum));

REQUEST(RoomPictureRequest, (qint64, roomId, .initial = -1, .label = "roomId()"),
        (qint64, roomPictureLastModifiedUtcMillis, .initial = -1,
         .label = "roomPictureLastModifiedUtcMillis()"));

class RoomPictureResponse : public PictureResponse
{
    ANY_RESPONSE_FIELDS(RoomPictureResponse, PictureResponse, (PictureStatus, status, .label = "m_status"),
                        (qint64, roomId, .initial = -1), (RoomPicture, roomPicture))
};

REQUEST(SetRoomPictureRequest, (qint64, roomId, .initial = -1, .label = "roomId()"),
        (QByteArray, roomPictureData, .label = "roomPictureData().size()", .sizeAs = "size()",
         .limit = PictureLimit),
        (RoomPictureProperties, roomPictureProperties, .label = "roomPictureProperties()"));
RESPONSE(SetRoomPictureResponse);
EVENT(RoomPictureChangedEvent, (RoomPicture, roomPicture));

} // namespace client_server_protocol
