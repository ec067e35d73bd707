#include "model/rooms/RoomSet.h"

RoomSet RoomSet::roomsByRoomTypes(const FlatSet<RoomType>& roomTypes) const
{
    return select([&](const Room& room) { return roomTypes.contains(room.m_roomType); });
}

QString RoomSet::toString() const
{
    return "QString RoomSet[" + logTextOfElements(*this) + ']';
}
