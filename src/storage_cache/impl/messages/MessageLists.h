// The four caches that keep the messages of a room in sorted lists. Taking one id out of such a list moves
// all behind it, and a history is cleared message by message. So deletions are collected, and carried out
// together before the next use of any list.
#pragma once

#include "storage_cache/impl/messages/DiscussionChartCache.h"
#include "storage_cache/impl/messages/UnreadTextMessagesSummaryCache.h"
#include "storage_cache/impl/shared/IdToLastModifiedCache.h"
#include "storage_cache/impl/shared/SummaryChecksumCache.h"

namespace storage_cache_impl {

class MessageLists
{
public:
    MessageLists(TextMessageDao* dao, UserDao* users, RoomDao* rooms, UserToRoomRelationDao* memberships);

    // Each is up to date until the next deletion.
    UnreadTextMessagesSummaryCache& unread() { return settled().m_unread; }
    IdToLastModifiedCache<TextMessage>& lastModified() { return settled().m_lastModified; }
    SummaryChecksumCache& checksums() { return settled().m_checksums; }
    DiscussionChartCache& discussions() { return settled().m_discussions; }

    void onInserted(const TextMessage& message);
    void onUpdated(const TextMessage& message, const TextMessage& old);
    void onDeleted(const TextMessage& message);
    void onRoomEmptied(qint64 roomId);
    void clear();

private:
    struct Deletions
    {
        QList<qint64> m_ids;
        QHash<qint64, QList<qint64>> m_commentIdsByParentId;
    };

    MessageLists& settled();
    void forEachCache(const auto& function);

    UnreadTextMessagesSummaryCache m_unread;
    IdToLastModifiedCache<TextMessage> m_lastModified;
    SummaryChecksumCache m_checksums;
    DiscussionChartCache m_discussions;
    QHash<qint64, Deletions> m_deletionsByRoomId;
};

} // namespace storage_cache_impl
