// The rooms.
#pragma once

#include "model/rooms/Room.h"
#include "model/rooms/RoomSet.h"

class RoomDao
{
public:
    virtual ~RoomDao() = default;

    virtual qint64 nextRoomId() = 0;
    virtual void insertOrReplaceRoom(const Room& room) = 0;
    virtual Room findRoomByRoomId(qint64 roomId) = 0;
    virtual RoomSet selectAllRooms() = 0;

    // Throws while a picture, a membership, a message or an attachment refers to the room.
    virtual void deleteRoomByRoomId(qint64 roomId) = 0;
};
