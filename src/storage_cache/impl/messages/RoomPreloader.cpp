#include "storage_cache/impl/messages/RoomPreloader.h"

#include <QDeadlineTimer>

namespace storage_cache_impl {

namespace {

// Large messages or a cold disk end a slice early. A short history is one slice, unless its texts are huge.
constexpr int SliceMs = 5;
constexpr int MaxSliceMs = 25;
constexpr int MinMessagesInSlice = 256;

} // namespace

RoomPreloader::RoomPreloader(TextMessageDao* dao, MessageLists* lists, UserIdsByRoomIdCache* authors)
    : m_dao(dao),
      m_lists(lists),
      m_authors(authors)
{
}

bool RoomPreloader::advance()
{
    if (m_isDone)
        return true;
    if (!m_walk && ++m_attemptCount <= MaxAttempts)
        m_walk.emplace();
    if (m_walk) {
        if (!loadSlice())
            return false;
        handOver();
    }
    m_attemptCount = 0;
    m_isDone = true;
    return true;
}

void RoomPreloader::onInserted(const TextMessage& message)
{
    if (hasPassed(message))
        leaveOut(message.m_roomId);
}

// Read marks come all the time, and must not cost a room its place.
void RoomPreloader::onUpdated(const TextMessage& message, const TextMessage& old)
{
    if (!TextMessage::isEqualByDatabaseKeysAndParent(message, old)) {
        onDeleted(old);
        onInserted(message);
    } else if (hasPassed(message)) {
        m_walk->m_loadedByRoomId[message.m_roomId].m_times.insert(message.m_textMessageId,
                                                                  message.m_lastModifiedUtcMillis);
    }
}

void RoomPreloader::leaveOut(qint64 roomId)
{
    if (m_walk)
        m_walk->m_leftOutRoomIds.insert(roomId);
}

void RoomPreloader::clear()
{
    m_walk.reset();
    m_isDone = false;
}

// True at the end of the table.
bool RoomPreloader::loadSlice()
{
    const QDeadlineTimer end(SliceMs);
    const QDeadlineTimer latestEnd(MaxSliceMs);
    int count = 0;
    bool isSliceFull = false;
    m_dao->walkTextMessages(m_walk->m_nextId, [&](const TextMessageHead& message) {
        m_walk->m_nextId = message.m_textMessageId;
        isSliceFull = count == MaxMessagesInSlice || (count >= MinMessagesInSlice && end.hasExpired())
                      || (count > 0 && latestEnd.hasExpired());
        if (isSliceFull)
            return false;
        Loaded& room = m_walk->m_loadedByRoomId[message.m_roomId];
        room.m_times.insert(message.m_textMessageId, message.m_lastModifiedUtcMillis);
        ++room.m_countByUserId[message.m_userId];
        ++count;
        return true;
    });
    return !isSliceFull;
}

void RoomPreloader::handOver()
{
    Walk walk = *std::exchange(m_walk, std::nullopt);
    for (auto&& [roomId, room] : walk.m_loadedByRoomId.asKeyValueRange()) {
        if (walk.m_leftOutRoomIds.contains(roomId))
            continue;
        QMap<qint64, qint64> counts;
        for (const auto& [userId, count] : room.m_countByUserId.asKeyValueRange())
            counts.insert(userId, count);
        m_authors->offer(roomId, std::move(counts));
        m_lists->lastModified().offer(roomId, std::move(room.m_times));
    }
}

bool RoomPreloader::hasPassed(const TextMessage& message) const
{
    return m_walk && message.m_textMessageId < m_walk->m_nextId;
}

} // namespace storage_cache_impl
