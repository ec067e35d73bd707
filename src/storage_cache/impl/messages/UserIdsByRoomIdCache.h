// For each room, who has written in it.
#pragma once

#include "storage/TextMessageDao.h"
#include "storage_cache/impl/shared/PerRoom.h"

namespace storage_cache_impl {

class UserIdsByRoomIdCache : public PerRoom<FlatSet<qint64>>
{
public:
    UserIdsByRoomIdCache(TextMessageDao* dao, RoomDao* rooms)
        : PerRoom(rooms,
                  [dao](qint64 roomId) { return dao->selectUserIdsWhoCreatedTextMessagesInRoom(roomId); })
    {
    }

    void onInserted(const TextMessage& message)
    {
        if (FlatSet<qint64>* authorIds = peek(message.m_roomId))
            authorIds->insert(message.m_userId);
    }

    void onUpdated(const TextMessage& message, const TextMessage& old)
    {
        if (TextMessage::isEqualByDatabaseKeysAndParent(message, old))
            return;
        onDeleted(old);
        onInserted(message);
    }

    // Only the database knows whether it was its author's last one.
    void onDeleted(const TextMessage& message) { forgetRoom(message.m_roomId); }
};

} // namespace storage_cache_impl
