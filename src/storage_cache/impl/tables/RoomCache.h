// The rooms, held whole.
#pragma once

#include "storage/RoomDao.h"
#include "storage_cache/impl/tables/Lazy.h"

namespace storage_cache_impl {

class RoomCache final : public RoomDao
{
public:
    explicit RoomCache(RoomDao* dao) : m_dao(dao), m_rooms([dao] { return dao->selectAllRooms(); }) {}

    qint64 nextRoomId() override { return m_dao->nextRoomId(); }

    void insertOrReplaceRoom(const Room& room) override
    {
        m_dao->insertOrReplaceRoom(room);
        m_rooms->insert(room);
    }

    void deleteRoomByRoomId(qint64 roomId) override
    {
        m_dao->deleteRoomByRoomId(roomId);
        m_rooms->removeByRoomId(roomId);
    }

    Room findRoomByRoomId(qint64 roomId) override { return m_rooms->findByRoomId(roomId); }
    RoomSet selectAllRooms() override { return *m_rooms; }

    void clear() { m_rooms.clear(); }

    QString toString() const
    {
        ToStringHelper text("RoomCache");
        if (const RoomSet* rooms = m_rooms.peek())
            text.append("m_roomSetPtr->size()", rooms->size());
        return text.toString();
    }

private:
    RoomDao* m_dao;
    Lazy<RoomSet> m_rooms;
};

} // namespace storage_cache_impl
