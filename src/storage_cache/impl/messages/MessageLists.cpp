#include "storage_cache/impl/messages/MessageLists.h"

#include "storage_cache/impl/shared/RemoveAll.h"

namespace storage_cache_impl {

MessageLists::MessageLists(TextMessageDao* dao, UserDao* users, RoomDao* rooms,
                           UserToRoomRelationDao* memberships)
    : m_unread(dao, users, memberships, &m_discussions),
      m_lastModified(rooms, [dao](qint64 roomId) { return dao->textMessageIdToLastModifiedMap(roomId); }),
      m_checksums(rooms, &m_lastModified),
      m_discussions(dao, rooms)
{
}

void MessageLists::forEachCache(const auto& function)
{
    function(m_unread);
    function(m_lastModified);
    function(m_checksums);
    function(m_discussions);
}

void MessageLists::onInserted(const TextMessage& message)
{
    settled().forEachCache([&](auto& cache) { cache.onInserted(message); });
}

void MessageLists::onUpdated(const TextMessage& message, const TextMessage& old)
{
    settled().forEachCache([&](auto& cache) { cache.onUpdated(message, old); });
}

void MessageLists::onDeleted(const TextMessage& message)
{
    Deletions& deletions = m_deletionsByRoomId[message.m_roomId];
    deletions.m_ids.append(message.m_textMessageId);
    if (message.isComment())
        deletions.m_commentIdsByParentId[message.m_parentTextMessageId].append(message.m_textMessageId);
}

void MessageLists::onRoomEmptied(qint64 roomId)
{
    m_deletionsByRoomId.remove(roomId);
    m_unread.onRoomEmptied(roomId);
    m_lastModified.forgetRoom(roomId);
    m_checksums.forgetRoom(roomId);
    m_discussions.forgetRoom(roomId);
}

void MessageLists::clear()
{
    m_deletionsByRoomId.clear();
    forEachCache([](auto& cache) { cache.clear(); });
}

MessageLists& MessageLists::settled()
{
    for (const auto& [roomId, deletions] : std::as_const(m_deletionsByRoomId).asKeyValueRange()) {
        const FlatSet<qint64> ids = deletions.m_ids;
        m_unread.onDeleted(roomId, ids);
        if (EntityIdToLastModifiedMap* map = m_lastModified.peek(roomId))
            removeAll(map, ids);
        m_checksums.noteChange(roomId, ids.first());
        m_discussions.onDeleted(roomId, ids, deletions.m_commentIdsByParentId);
    }
    m_deletionsByRoomId.clear();
    return *this;
}

} // namespace storage_cache_impl
