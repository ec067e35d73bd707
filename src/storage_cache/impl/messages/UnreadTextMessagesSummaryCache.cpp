#include "storage_cache/impl/messages/UnreadTextMessagesSummaryCache.h"

#include "storage_cache/impl/StorageCacheUtil.h"
#include "storage_cache/impl/shared/RemoveAll.h"

namespace storage_cache_impl {

UnreadTextMessagesSummaryCache::UnreadTextMessagesSummaryCache(TextMessageDao* dao, UserDao* users,
                                                               UserToRoomRelationDao* memberships)
    : m_dao(dao),
      m_users(users),
      m_memberships(memberships)
{
}

UnreadTextMessagesSummary UnreadTextMessagesSummaryCache::unreadTextMessagesSummaryByUserId(qint64 userId)
{
    if (const auto held = m_unreadByUserId.constFind(userId); held != m_unreadByUserId.cend())
        return UnreadTextMessagesSummary::of(userId, *held);

    const UnreadTextMessagesSummary summary = m_dao->unreadTextMessagesSummaryByUserId(userId);
    if (!m_users->findUserByUserId(userId).isNull())
        m_unreadByUserId.insert(userId, summary.m_roomIdToUnreadTextMessageIds);
    return summary;
}

void UnreadTextMessagesSummaryCache::onInserted(const TextMessage& message)
{
    forEachHeldMember(message.m_roomId,
                      [&](qint64 userId, IdsByRoomId& unread) { followReadMarks(userId, unread, message); });
}

// Most updates are one more read mark, and concern that reader alone.
void UnreadTextMessagesSummaryCache::onUpdated(const TextMessage& message, const TextMessage& old)
{
    if (message.m_roomId != old.m_roomId) {
        onDeleted(old.m_roomId, {old.m_textMessageId});
        onInserted(message);
        return;
    }
    const auto changedReaderIds =
        FlatSet<qint64>::symmetricDifference(message.m_properties.m_textMessageReadTimestamps.userIds(),
                                             old.m_properties.m_textMessageReadTimestamps.userIds());
    for (const qint64 userId : changedReaderIds) {
        const auto unread = m_unreadByUserId.find(userId);
        if (unread != m_unreadByUserId.end() && isMember(userId, message.m_roomId))
            followReadMarks(userId, *unread, message);
    }
}

void UnreadTextMessagesSummaryCache::onDeleted(qint64 roomId, const FlatSet<qint64>& textMessageIds)
{
    forEachHeldMember(roomId, [&](qint64, IdsByRoomId& unread) { markRead(unread, roomId, textMessageIds); });
}

void UnreadTextMessagesSummaryCache::onRoomEmptied(qint64 roomId)
{
    forEachHeldMember(roomId, [&](qint64, IdsByRoomId& unread) { unread.remove(roomId); });
}

// Only the database knows what a newcomer has not read. But he often joins a room that is new and empty.
void UnreadTextMessagesSummaryCache::onUserJoinedOrLeft(qint64 userId, qint64 roomId)
{
    if (!m_unreadByUserId.contains(userId))
        return;
    if (!isMember(userId, roomId))
        removeTextMessageIdsByUserIdAndRoomId(userId, roomId);
    else if (!m_dao->selectLatestTextMessagesInRoom(roomId, std::numeric_limits<qint64>::min(), 1).isEmpty())
        m_unreadByUserId.remove(userId);
}

void UnreadTextMessagesSummaryCache::removeAllTextMessageIds(qint64 userId,
                                                             const FlatSet<qint64>& textMessageIds)
{
    const auto unread = m_unreadByUserId.find(userId);
    if (unread == m_unreadByUserId.end())
        return;
    for (FlatSet<qint64>& ids : *unread)
        ids = ids.without(textMessageIds);
    unread->removeIf([](const IdsByRoomId::iterator& room) { return room->isEmpty(); });
}

void UnreadTextMessagesSummaryCache::removeTextMessageIdsByUserIdAndRoomId(qint64 userId, qint64 roomId)
{
    if (const auto unread = m_unreadByUserId.find(userId); unread != m_unreadByUserId.end())
        unread->remove(roomId);
}

QByteArray UnreadTextMessagesSummaryCache::toByteArray() const
{
    ArgList args;
    for (const auto& [userId, unread] : m_unreadByUserId.asKeyValueRange())
        args.appendByteArray(UnreadTextMessagesSummary::of(userId, unread).toByteArray());
    return args.data();
}

bool UnreadTextMessagesSummaryCache::fromByteArray(QByteArrayView bytes)
{
    ArgReader reader(bytes);
    QHash<qint64, IdsByRoomId> unreadByUserId;
    while (reader.hasNext()) {
        const auto summary = UnreadTextMessagesSummary::fromByteArray(reader.nextByteArray());
        if (summary.isNull())
            return false;
        unreadByUserId.insert(summary.m_userId, summary.m_roomIdToUnreadTextMessageIds);
    }
    if (!StorageCacheUtil::hasSucceeded(reader))
        return false;
    m_unreadByUserId = std::move(unreadByUserId);
    return true;
}

QString UnreadTextMessagesSummaryCache::toString() const
{
    QStringList users;
    for (const auto& [userId, unread] : m_unreadByUserId.asKeyValueRange()) {
        QStringList rooms;
        for (const auto& [roomId, ids] : unread.asKeyValueRange())
            rooms.append(QString("%1:%2").arg(roomId).arg(ids.size()));
        users.append(m_users->findUserByUserId(userId).m_userName + '(' + rooms.join(", ") + ')');
    }
    return "UnreadTextMessagesSummaryCache[" + users.join(", ") + ']';
}

void UnreadTextMessagesSummaryCache::markRead(IdsByRoomId& unread, qint64 roomId,
                                              const FlatSet<qint64>& textMessageIds)
{
    const auto ids = unread.find(roomId);
    if (ids == unread.end())
        return;
    removeAll(&*ids, textMessageIds);
    if (ids->isEmpty())
        unread.erase(ids);
}

void UnreadTextMessagesSummaryCache::followReadMarks(qint64 userId, IdsByRoomId& unread,
                                                     const TextMessage& message)
{
    if (message.m_properties.m_textMessageReadTimestamps.contains(userId))
        markRead(unread, message.m_roomId, {message.m_textMessageId});
    else
        unread[message.m_roomId].insert(message.m_textMessageId);
}

bool UnreadTextMessagesSummaryCache::isMember(qint64 userId, qint64 roomId) const
{
    return !m_memberships->findUserToRoomRelationByUserIdAndRoomId(userId, roomId).isNull();
}

// Walks the room's members or the held users, whichever are fewer.
void UnreadTextMessagesSummaryCache::forEachHeldMember(
    qint64 roomId, const std::function<void(qint64 userId, IdsByRoomId&)>& function)
{
    if (m_unreadByUserId.isEmpty())
        return;
    const UserToRoomRelationSet members = m_memberships->selectUserToRoomRelationsByRoomId(roomId);
    if (m_unreadByUserId.size() < members.size()) {
        for (auto&& [userId, unread] : m_unreadByUserId.asKeyValueRange()) {
            if (members.contains({userId, roomId}))
                function(userId, unread);
        }
        return;
    }
    for (const UserToRoomRelation& member : members) {
        if (const auto unread = m_unreadByUserId.find(member.m_userId); unread != m_unreadByUserId.end())
            function(member.m_userId, *unread);
    }
}

} // namespace storage_cache_impl
