// Something that is derived from the messages or attachments of a room, held from the first question about
// that room. Clients may name any id, so it is held only for rooms that exist.
#pragma once

#include "storage/RoomDao.h"

#include <QHash>

#include <functional>

namespace storage_cache_impl {

template<class T>
class PerRoom
{
public:
    PerRoom(RoomDao* rooms, std::function<T(qint64 roomId)> load) : m_rooms(rooms), m_load(std::move(load)) {}

    // Valid until the next call. A load that throws leaves nothing behind.
    T& get(qint64 roomId)
    {
        if (T* held = peek(roomId))
            return *held;
        if (m_rooms->findRoomByRoomId(roomId).isNull())
            return m_ofUnknownRoom = m_load(roomId);
        return *m_valueByRoomId.insert(roomId, m_load(roomId));
    }

    // Loads nothing. A change need not reach a room that is not held: its load will find it in the database.
    T* peek(qint64 roomId)
    {
        const auto held = m_valueByRoomId.find(roomId);
        return held == m_valueByRoomId.end() ? nullptr : &*held;
    }

    // Takes what has been loaded in another way, unless the room is held already.
    void offer(qint64 roomId, T value)
    {
        if (!peek(roomId))
            m_valueByRoomId.insert(roomId, std::move(value));
    }

    void forgetRoom(qint64 roomId) { m_valueByRoomId.remove(roomId); }
    void clear() { m_valueByRoomId.clear(); }
    qsizetype size() const { return m_valueByRoomId.size(); }

protected:
    RoomDao* m_rooms;
    std::function<T(qint64 roomId)> m_load;
    QHash<qint64, T> m_valueByRoomId;

private:
    T m_ofUnknownRoom;
};

} // namespace storage_cache_impl
