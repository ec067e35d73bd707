// Rooms, ascending by id.
#pragma once

#include "model/EntitySet.h"
#include "model/rooms/Room.h"

class RoomSet : public EntitySet<Room>
{
public:
    using EntitySet::EntitySet;

    Room findByRoomId(qint64 roomId) const { return find(roomId); }
    void removeByRoomId(qint64 roomId) { remove(roomId); }

    FlatSet<qint64> roomIds() const { return ids(); }
    RoomSet roomsByRoomIds(const FlatSet<qint64>& roomIds) const { return selectByIds(roomIds); }
    RoomSet roomsByRoomType(RoomType roomType) const { return roomsByRoomTypes({roomType}); }
    RoomSet roomsByRoomTypes(const FlatSet<RoomType>& roomTypes) const;

    QString toString() const;
};
