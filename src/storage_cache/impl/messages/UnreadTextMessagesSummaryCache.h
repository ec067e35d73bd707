// For each user who has asked, the messages in his rooms that lack his read mark, without those that he
// cannot get to. The database has to read all those rooms to say it, so the answer is kept in step with every
// message and membership from then on.
//
// They can be loaded in slices. Messages may be written in between: each write is followed at once, wherever
// the loading has got to, and whatever that finds later agrees with it.
#pragma once

#include "storage/TextMessageDao.h"
#include "storage/UserDao.h"
#include "storage/UserToRoomRelationDao.h"
#include "storage_cache/impl/messages/DiscussionChartCache.h"

#include <QHash>

namespace storage_cache_impl {

class UnreadTextMessagesSummaryCache
{
public:
    UnreadTextMessagesSummaryCache(TextMessageDao* dao, UserDao* users, UserToRoomRelationDao* memberships,
                                   DiscussionChartCache* discussions);

    UnreadTextMessagesSummary unreadTextMessagesSummaryByUserId(qint64 userId);

    // Looks at that room alone.
    int unreadTextMessageCount(qint64 userId, qint64 roomId);

    // Loads the next slice. True once all his rooms are loaded. However many users are waiting, half of the
    // time is left to others.
    bool preload(qint64 userId);

    void onInserted(const TextMessage& message);
    void onUpdated(const TextMessage& message, const TextMessage& old);
    void onDeleted(qint64 roomId, const FlatSet<qint64>& textMessageIds);
    void onRoomEmptied(qint64 roomId);
    void onUserJoinedOrLeft(qint64 userId, qint64 roomId);

    // The user has read these.
    void removeAllTextMessageIds(qint64 userId, const FlatSet<qint64>& textMessageIds);
    void removeTextMessageIdsByUserIdAndRoomId(qint64 userId, qint64 roomId);

    void clear()
    {
        m_unreadByUserId.clear();
        m_begunRoomIds.clear();
    }
    qsizetype size() const { return m_unreadByUserId.size(); }

    QByteArray toByteArray() const;

    // False, with nothing changed, for unreadable bytes.
    [[nodiscard]] bool fromByteArray(QByteArrayView bytes);

    // "UnreadTextMessagesSummaryCache[dora(7:2, 9:1)]": two unread messages in room 7, one in room 9.
    QString toString() const;

private:
    using IdsByRoomId = QMap<qint64, FlatSet<qint64>>; // holds no empty set

    // A deleted user can leave thousands of replies behind. They are counted once, not for each message that
    // comes: as long as the room's list of them is the same.
    struct Unreachable
    {
        FlatSet<qint64> m_idsInRoom;
        qsizetype m_unreadCount = 0;
    };

    struct Unread
    {
        IdsByRoomId m_idsByRoomId; // with those that cannot be got to

        // The rooms that are not loaded to their end, and where to go on.
        QMap<qint64, qint64> m_nextIdByRoomId = {};

        QHash<qint64, Unreachable> m_unreachableByRoomId = {};

        // Nothing for any other room.
        std::optional<qint64> nextId(qint64 roomId) const
        {
            const auto next = m_nextIdByRoomId.constFind(roomId);
            return next == m_nextIdByRoomId.cend() ? std::nullopt : std::optional(*next);
        }

        void forgetRoom(qint64 roomId)
        {
            m_idsByRoomId.remove(roomId);
            m_unreachableByRoomId.remove(roomId);
        }
        // To be called when he has read some messages, or has them unread again.
        void forgetCountOf(qint64 roomId, const FlatSet<qint64>& textMessageIds)
        {
            const auto counted = m_unreachableByRoomId.constFind(roomId);
            if (counted != m_unreachableByRoomId.cend()
                && std::ranges::any_of(textMessageIds,
                                       [&](qint64 id) { return counted->m_idsInRoom.contains(id); }))
                m_unreachableByRoomId.erase(counted);
        }
    };

    Unread& hold(qint64 userId);
    void load(qint64 userId, qint64 roomId, Slice* slice);

    // Whether nothing is left to load.
    bool loadAll(qint64 userId, Slice slice);
    bool preloadDiscussions(qint64 userId);
    qint64 chooseRoom(const QMap<qint64, qint64>& nextIdByRoomId) const;

    static void markRead(Unread& unread, qint64 roomId, const FlatSet<qint64>& textMessageIds);
    static void followReadMarks(qint64 userId, Unread& unread, const TextMessage& message);

    bool isMember(qint64 userId, qint64 roomId) const;
    void forEachHeldMember(qint64 roomId, const std::function<void(qint64 userId, Unread&)>& function);

    TextMessageDao* m_dao;
    UserDao* m_users;
    UserToRoomRelationDao* m_memberships;
    DiscussionChartCache* m_discussions;
    QHash<qint64, Unread> m_unreadByUserId;
    FlatSet<qint64> m_begunRoomIds; // rooms of which a slice has been loaded, but not the last
    QDeadlineTimer m_pause;
};

} // namespace storage_cache_impl
