// Loads the times and the authors of all rooms in one walk through the table, a slice at a time. The messages
// of a room lie scattered among the others, so that room by room it costs ten times as much.
//
// Messages may be written between the slices. A room that loses or gains one where the walk has been already
// is left out, and loaded by itself when it is asked for.
#pragma once

#include "storage_cache/impl/messages/MessageLists.h"
#include "storage_cache/impl/messages/UserIdsByRoomIdCache.h"

#include <QSet>

namespace storage_cache_impl {

class RoomPreloader
{
public:
    static constexpr int MaxMessagesInSlice = 4096;

    // A disk that keeps failing has the caches cleared again and again. Nobody must wait for ever for that.
    static constexpr int MaxAttempts = 3;

    RoomPreloader(TextMessageDao* dao, MessageLists* lists, UserIdsByRoomIdCache* authors);

    // Loads the next slice. True once the two caches have been given the result.
    bool advance();

    void onInserted(const TextMessage& message);
    void onUpdated(const TextMessage& message, const TextMessage& old);
    void onDeleted(const TextMessage& message) { onInserted(message); }
    void leaveOut(qint64 roomId);

    // The walk begins again.
    void clear();

private:
    struct Loaded
    {
        EntityIdToLastModifiedMap m_times;
        QHash<qint64, qint64> m_countByUserId;
    };

    struct Walk
    {
        qint64 m_nextId = std::numeric_limits<qint64>::min();
        QHash<qint64, Loaded> m_loadedByRoomId;
        QSet<qint64> m_leftOutRoomIds;
    };

    bool loadSlice();
    void handOver();
    bool hasPassed(const TextMessage& message) const;

    TextMessageDao* m_dao;
    MessageLists* m_lists;
    UserIdsByRoomIdCache* m_authors;
    std::optional<Walk> m_walk;
    int m_attemptCount = 0;
    bool m_isDone = false;
};

} // namespace storage_cache_impl
