#include "storage_cache/impl/messages/UnreadTextMessagesSummaryCache.h"

#include "storage_cache/impl/StorageCacheUtil.h"
#include "storage_cache/impl/shared/RemoveAll.h"

#include <QElapsedTimer>

namespace storage_cache_impl {

namespace {

constexpr qint64 FromTheBeginning = std::numeric_limits<qint64>::min();

} // namespace

UnreadTextMessagesSummaryCache::UnreadTextMessagesSummaryCache(TextMessageDao* dao, UserDao* users,
                                                               UserToRoomRelationDao* memberships,
                                                               DiscussionChartCache* discussions)
    : m_dao(dao),
      m_users(users),
      m_memberships(memberships),
      m_discussions(discussions)
{
}

UnreadTextMessagesSummary UnreadTextMessagesSummaryCache::unreadTextMessagesSummaryByUserId(qint64 userId)
{
    if (m_users->findUserByUserId(userId).isNull())
        return m_dao->unreadTextMessagesSummaryByUserId(userId);
    loadAll(userId, Slice());
    IdsByRoomId idsByRoomId = hold(userId).m_idsByRoomId;
    for (const qint64 roomId : idsByRoomId.keys()) {
        const FlatSet<qint64> unreachableIds = m_discussions->unreachableTextMessageIds(roomId);
        if (!unreachableIds.isEmpty())
            idsByRoomId[roomId] = idsByRoomId[roomId].without(unreachableIds);
    }
    idsByRoomId.removeIf([](const IdsByRoomId::iterator& room) { return room->isEmpty(); });
    return UnreadTextMessagesSummary::of(userId, idsByRoomId);
}

int UnreadTextMessagesSummaryCache::unreadTextMessageCount(qint64 userId, qint64 roomId)
{
    if (m_users->findUserByUserId(userId).isNull())
        return m_dao->unreadTextMessageCount(userId, roomId);
    Slice endless;
    load(userId, roomId, &endless);
    Unread& unread = hold(userId);
    const FlatSet<qint64> ids = unread.m_idsByRoomId.value(roomId);
    if (ids.isEmpty())
        return 0;
    const FlatSet<qint64> unreachableIds = m_discussions->unreachableTextMessageIds(roomId);
    if (unreachableIds.isEmpty())
        return int(ids.size());
    Unreachable& counted = unread.m_unreachableByRoomId[roomId];
    if (!counted.m_idsInRoom.toList().isSharedWith(unreachableIds.toList()))
        counted = {unreachableIds, ids.intersected(unreachableIds).size()};
    return int(ids.size() - counted.m_unreadCount);
}

bool UnreadTextMessagesSummaryCache::preload(qint64 userId)
{
    if (m_users->findUserByUserId(userId).isNull())
        return true;
    const Unread& unread = hold(userId);
    const auto isDiscussionHeld = [this](qint64 roomId) { return m_discussions->peek(roomId) != nullptr; };
    if (unread.m_nextIdByRoomId.isEmpty()
        && std::ranges::all_of(unread.m_idsByRoomId.keys(), isDiscussionHeld))
        return true;
    if (!m_pause.hasExpired())
        return false;
    QElapsedTimer timer;
    timer.start();
    const bool isDone = loadAll(userId, Slice::ofPreload()) && preloadDiscussions(userId);
    m_pause.setPreciseRemainingTime(0, timer.nsecsElapsed());
    return isDone;
}

UnreadTextMessagesSummaryCache::Unread& UnreadTextMessagesSummaryCache::hold(qint64 userId)
{
    const auto held = m_unreadByUserId.find(userId);
    if (held != m_unreadByUserId.end())
        return *held;
    Unread unread;
    for (const UserToRoomRelation& membership : m_memberships->selectUserToRoomRelationsByUserId(userId))
        unread.m_nextIdByRoomId.insert(membership.m_roomId, FromTheBeginning);
    return *m_unreadByUserId.insert(userId, unread);
}

// After a start everybody asks at once. So one walk through a room serves all who have got as far in it.
void UnreadTextMessagesSummaryCache::load(qint64 userId, qint64 roomId, Slice* slice)
{
    const std::optional<qint64> firstId = hold(userId).nextId(roomId);
    if (!firstId)
        return;

    struct Reader
    {
        qint64 m_userId;
        Unread* m_unread;
        FlatSet<qint64>* m_ids;
    };
    QList<Reader> readers;
    for (auto held = m_unreadByUserId.begin(); held != m_unreadByUserId.end(); ++held) {
        if (held->nextId(roomId) == firstId)
            readers.append({held.key(), &*held, &held->m_idsByRoomId[roomId]});
    }

    qint64 nextId = *firstId;
    DiscussionChartCache::Unfinished* const chart = m_discussions->findUnfinishedAt(roomId, nextId);
    const auto take = [&](qint64 id, qint64 parentId, qint64 createdUtcMillis,
                          const TextMessageReadTimestamps& marks) {
        if (chart)
            chart->take(id, parentId, createdUtcMillis);
        for (const Reader& reader : std::as_const(readers)) {
            if (!marks.contains(reader.m_userId))
                reader.m_ids->insert(id);
        }
        nextId = id + 1;
        --slice->m_messagesLeft;
        return !slice->isFull();
    };
    m_dao->walkReadMarks(roomId, *firstId, take);

    const bool isAtTheEnd = !slice->isFull();
    if (chart && isAtTheEnd) {
        const auto hasUnread = [](const Reader& reader) { return !reader.m_ids->isEmpty(); };
        if (std::ranges::any_of(readers, hasUnread))
            m_discussions->finish(roomId);
        else
            m_discussions->abandon(roomId);
    }
    if (isAtTheEnd)
        m_begunRoomIds.remove(roomId);
    else
        m_begunRoomIds.insert(roomId);
    for (const Reader& reader : std::as_const(readers)) {
        if (reader.m_ids->isEmpty())
            reader.m_unread->m_idsByRoomId.remove(roomId);
        if (isAtTheEnd)
            reader.m_unread->m_nextIdByRoomId.remove(roomId);
        else
            reader.m_unread->m_nextIdByRoomId.insert(roomId, nextId);
    }
}

bool UnreadTextMessagesSummaryCache::loadAll(qint64 userId, Slice slice)
{
    const QMap<qint64, qint64>& unfinished = hold(userId).m_nextIdByRoomId;
    while (!unfinished.isEmpty() && !slice.isFull())
        load(userId, chooseRoom(unfinished), &slice);
    return unfinished.isEmpty();
}

bool UnreadTextMessagesSummaryCache::preloadDiscussions(qint64 userId)
{
    const Slice slice = Slice::ofPreload();
    for (const qint64 roomId : hold(userId).m_idsByRoomId.keys()) {
        if (slice.isFull() || !m_discussions->preload(roomId))
            return false;
    }
    return true;
}

// Who comes while others are in the middle of a room leaves it for later, when more will be waiting for it,
// and begins with one in which they can join him.
qint64 UnreadTextMessagesSummaryCache::chooseRoom(const QMap<qint64, qint64>& nextIdByRoomId) const
{
    for (const auto& [roomId, nextId] : nextIdByRoomId.asKeyValueRange()) {
        if (nextId != FromTheBeginning || !m_begunRoomIds.contains(roomId))
            return roomId;
    }
    return nextIdByRoomId.firstKey();
}

void UnreadTextMessagesSummaryCache::onInserted(const TextMessage& message)
{
    forEachHeldMember(message.m_roomId,
                      [&](qint64 userId, Unread& unread) { followReadMarks(userId, unread, message); });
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
    forEachHeldMember(roomId, [&](qint64, Unread& unread) { markRead(unread, roomId, textMessageIds); });
}

void UnreadTextMessagesSummaryCache::onRoomEmptied(qint64 roomId)
{
    forEachHeldMember(roomId, [&](qint64, Unread& unread) { unread.forgetRoom(roomId); });
}

// Only the database knows what a newcomer has not read.
void UnreadTextMessagesSummaryCache::onUserJoinedOrLeft(qint64 userId, qint64 roomId)
{
    const auto unread = m_unreadByUserId.find(userId);
    if (unread == m_unreadByUserId.end())
        return;
    unread->forgetRoom(roomId);
    unread->m_nextIdByRoomId.remove(roomId);
    if (isMember(userId, roomId))
        unread->m_nextIdByRoomId.insert(roomId, FromTheBeginning);
}

void UnreadTextMessagesSummaryCache::removeAllTextMessageIds(qint64 userId,
                                                             const FlatSet<qint64>& textMessageIds)
{
    const auto unread = m_unreadByUserId.find(userId);
    if (unread == m_unreadByUserId.end())
        return;
    for (const qint64 roomId : unread->m_idsByRoomId.keys())
        markRead(*unread, roomId, textMessageIds);
}

void UnreadTextMessagesSummaryCache::removeTextMessageIdsByUserIdAndRoomId(qint64 userId, qint64 roomId)
{
    if (const auto unread = m_unreadByUserId.find(userId); unread != m_unreadByUserId.end())
        unread->forgetRoom(roomId);
}

QByteArray UnreadTextMessagesSummaryCache::toByteArray() const
{
    ArgList args;
    for (const auto& [userId, unread] : m_unreadByUserId.asKeyValueRange()) {
        if (unread.m_nextIdByRoomId.isEmpty())
            args.appendByteArray(UnreadTextMessagesSummary::of(userId, unread.m_idsByRoomId).toByteArray());
    }
    return args.data();
}

bool UnreadTextMessagesSummaryCache::fromByteArray(QByteArrayView bytes)
{
    ArgReader reader(bytes);
    QHash<qint64, Unread> unreadByUserId;
    while (reader.hasNext()) {
        const auto summary = UnreadTextMessagesSummary::fromByteArray(reader.nextByteArray());
        if (summary.isNull())
            return false;
        unreadByUserId.insert(summary.m_userId, {summary.m_roomIdToUnreadTextMessageIds});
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
        for (const auto& [roomId, ids] : unread.m_idsByRoomId.asKeyValueRange())
            rooms.append(QString("%1:%2").arg(roomId).arg(ids.size()));
        users.append(m_users->findUserByUserId(userId).m_userName + '(' + rooms.join(", ") + ')');
    }
    return "UnreadTextMessagesSummaryCache[" + users.join(", ") + ']';
}

void UnreadTextMessagesSummaryCache::markRead(Unread& unread, qint64 roomId,
                                              const FlatSet<qint64>& textMessageIds)
{
    const auto ids = unread.m_idsByRoomId.find(roomId);
    if (ids == unread.m_idsByRoomId.end())
        return;
    unread.forgetCountOf(roomId, textMessageIds);
    removeAll(&*ids, textMessageIds);
    if (ids->isEmpty())
        unread.m_idsByRoomId.erase(ids);
}

void UnreadTextMessagesSummaryCache::followReadMarks(qint64 userId, Unread& unread,
                                                     const TextMessage& message)
{
    const qint64 id = message.m_textMessageId;
    if (message.m_properties.m_textMessageReadTimestamps.contains(userId))
        return markRead(unread, message.m_roomId, {id});
    unread.forgetCountOf(message.m_roomId, {id});
    unread.m_idsByRoomId[message.m_roomId].insert(id);
}

bool UnreadTextMessagesSummaryCache::isMember(qint64 userId, qint64 roomId) const
{
    return !m_memberships->findUserToRoomRelationByUserIdAndRoomId(userId, roomId).isNull();
}

// Walks the room's members or the held users, whichever are fewer.
void UnreadTextMessagesSummaryCache::forEachHeldMember(
    qint64 roomId, const std::function<void(qint64 userId, Unread&)>& function)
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
