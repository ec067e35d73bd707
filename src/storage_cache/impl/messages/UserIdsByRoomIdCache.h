// For each room, who has written in it, and how many messages: without that number the room would have to be
// read again after each deletion, to see whether it was the author's last one.
#pragma once

#include "storage/TextMessageDao.h"
#include "storage_cache/impl/shared/PerRoom.h"

namespace storage_cache_impl {

class UserIdsByRoomIdCache : public PerRoom<QMap<qint64, qint64>>
{
public:
    UserIdsByRoomIdCache(TextMessageDao* dao, RoomDao* rooms)
        : PerRoom(rooms, [dao](qint64 roomId) { return dao->textMessageCountByUserIdInRoom(roomId); })
    {
    }

    void onInserted(const TextMessage& message)
    {
        if (QMap<qint64, qint64>* counts = peek(message.m_roomId))
            ++(*counts)[message.m_userId];
    }

    void onUpdated(const TextMessage& message, const TextMessage& old)
    {
        onInserted(message);
        onDeleted(old);
    }

    void onDeleted(const TextMessage& message)
    {
        QMap<qint64, qint64>* counts = peek(message.m_roomId);
        if (counts && --(*counts)[message.m_userId] <= 0)
            counts->remove(message.m_userId);
    }
};

} // namespace storage_cache_impl
