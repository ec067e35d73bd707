// For each room, the messages whose parent id is negative, by that id. There are hardly any, but a client may
// ask for them, and the database walks the whole room to find that out.
#pragma once

#include "storage/TextMessageDao.h"
#include "storage_cache/impl/shared/PerRoom.h"

namespace storage_cache_impl {

class NegativeParentCache : public PerRoom<QMap<qint64, FlatSet<qint64>>>
{
public:
    NegativeParentCache(TextMessageDao* dao, RoomDao* rooms)
        : PerRoom(rooms, [dao](qint64 roomId) { return dao->textMessageIdsByNegativeParentId(roomId); })
    {
    }

    void onInserted(const TextMessage& message)
    {
        if (auto* idsByParentId = heldFor(message))
            (*idsByParentId)[message.m_parentTextMessageId].insert(message.m_textMessageId);
    }

    void onUpdated(const TextMessage& message, const TextMessage& old)
    {
        onDeleted(old);
        onInserted(message);
    }

    void onDeleted(const TextMessage& message)
    {
        auto* idsByParentId = heldFor(message);
        if (!idsByParentId)
            return;
        FlatSet<qint64>& ids = (*idsByParentId)[message.m_parentTextMessageId];
        ids.remove(message.m_textMessageId);
        if (ids.isEmpty())
            idsByParentId->remove(message.m_parentTextMessageId);
    }

private:
    QMap<qint64, FlatSet<qint64>>* heldFor(const TextMessage& message)
    {
        return message.m_parentTextMessageId < 0 ? peek(message.m_roomId) : nullptr;
    }
};

} // namespace storage_cache_impl
