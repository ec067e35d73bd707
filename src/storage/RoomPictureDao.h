// The pictures of rooms, at most one each.
#pragma once

#include "model/rooms/RoomPicture.h"

class RoomPictureDao
{
public:
    virtual ~RoomPictureDao() = default;

    virtual void insertOrReplaceRoomPicture(const RoomPicture& picture) = 0;
    virtual void deleteRoomPictureByRoomId(qint64 roomId) = 0;
    virtual RoomPicture findRoomPictureByRoomId(qint64 roomId) = 0;

    // -1 without a picture.
    virtual qint64 roomPictureLastModifiedUtcMillisByRoomId(qint64 roomId) = 0;
    virtual qint64 roomPictureCount() = 0;
};
