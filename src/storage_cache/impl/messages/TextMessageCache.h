// The text messages: reads are shared out among eight caches, which hear of each write once the database has
// it. A write that finds nothing to act on is logged and does nothing.
#pragma once

#include "storage_cache/impl/messages/IssueChartCache.h"
#include "storage_cache/impl/messages/MessageLists.h"
#include "storage_cache/impl/messages/NegativeParentCache.h"
#include "storage_cache/impl/messages/RoomPreloader.h"
#include "storage_cache/impl/messages/TextMessageHash.h"
#include "storage_cache/impl/messages/UserIdsByRoomIdCache.h"

namespace storage_cache_impl {

class TextMessageCache final : public TextMessageDao
{
public:
    // The first is the database's DAO, the others are caches.
    TextMessageCache(TextMessageDao* dao, UserDao* users, RoomDao* rooms, UserToRoomRelationDao* memberships);

    void insertTextMessage(const TextMessage& message) override;
    bool insertTextMessageIfNew(const TextMessage& message) override;
    void updateTextMessage(const TextMessage& message) override;
    void deleteTextMessageByTextMessageId(qint64 textMessageId) override;
    void deleteTextMessagesByUserId(qint64 userId) override;
    void deleteTextMessagesByRoomId(qint64 roomId) override;
    void deleteTextMessagesByRoomIdAndTextMessageIdRange(qint64 roomId, const EntityIdRange& range) override;
    void setTextMessageReadTimestampsByTextMessageIds(const FlatSet<qint64>& textMessageIds, qint64 userId,
                                                      qint64 readUtcMillis) override;
    FlatSet<qint64> setReadTimestampsForUnreadTextMessagesInRoom(qint64 roomId, qint64 userId,
                                                                 qint64 readUtcMillis) override;

    TextMessage findTextMessageByTextMessageId(qint64 textMessageId) override
    {
        return m_hash.find(textMessageId);
    }
    TextMessageSet selectTextMessagesByTextMessageIds(const FlatSet<qint64>& textMessageIds) override
    {
        return m_hash.select(textMessageIds);
    }
    EntityIdToLastModifiedMap textMessageIdToLastModifiedMap(qint64 roomId) override
    {
        return m_lists.lastModified().get(roomId);
    }
    EntityIdToLastModifiedMap textMessageIdToLastModifiedMap(qint64 roomId,
                                                             const EntityIdRange& range) override
    {
        return m_lists.lastModified().get(roomId).submap(range);
    }
    FlatSet<qint64> latestTextMessageIdsInRoom(qint64 roomId, qint64 afterTextMessageId, qint64 maxCount)
    {
        return textMessageIdToLastModifiedMap(roomId).latestEntityIds(afterTextMessageId, maxCount);
    }
    QByteArray textMessageSummaryChecksum(qint64 roomId, int pageSize) override
    {
        return m_lists.checksums().summaryChecksum(roomId, pageSize);
    }
    UnreadTextMessagesSummary unreadTextMessagesSummaryByUserId(qint64 userId) override
    {
        return m_lists.unread().unreadTextMessagesSummaryByUserId(userId);
    }
    bool preloadUnreadTextMessages(qint64 userId) override { return m_lists.unread().preload(userId); }
    int unreadTextMessageCount(qint64 userId, qint64 roomId) override
    {
        return m_lists.unread().unreadTextMessageCount(userId, roomId);
    }
    void walkReadMarks(qint64 roomId, qint64 firstId, const TakeReadMarks& take) override
    {
        m_dao->walkReadMarks(roomId, firstId, take);
    }
    FlatSet<qint64> selectUserIdsWhoCreatedTextMessagesInRoom(qint64 roomId) override
    {
        return m_authors.get(roomId).keys();
    }
    QMap<qint64, qint64> textMessageCountByUserIdInRoom(qint64 roomId) override
    {
        return m_authors.get(roomId);
    }
    DiscussionChart discussionChartByRoomId(qint64 roomId) override
    {
        return m_lists.discussions().get(roomId);
    }
    bool preloadDiscussionChart(qint64 roomId) override { return m_lists.discussions().preload(roomId); }
    void walkDiscussions(qint64 roomId, qint64 firstId,
                         const std::function<bool(qint64, qint64, qint64)>& take) override
    {
        m_dao->walkDiscussions(roomId, firstId, take);
    }
    QMap<qint64, FlatSet<qint64>> textMessageIdsByNegativeParentId(qint64 roomId) override
    {
        return m_negativeParents.get(roomId);
    }
    IssueChart issueChart(const IssueFilter& filter) override { return m_issues.issueChart(filter); }
    bool preloadRooms() override { return m_preloader.advance(); }

    // The database has no index of parents or times and would walk the room, so these ask the discussion
    // chart.
    TextMessageSet selectPreviousTextMessagesInRoom(qint64 roomId, qint64 parentId, qint64 boundaryId,
                                                    int limit) override;
    TextMessageSet selectNextTextMessagesInRoom(qint64 roomId, qint64 parentId, qint64 boundaryId,
                                                int limit) override;
    TextMessage lastTopLevelTextMessageInRoom(qint64 roomId) override;
    EntityIdRange topLevelTextMessageIdRangeByRoomIdAndCreatedTimeRange(qint64 roomId,
                                                                        const TimeRange& span) override;

    // The database answers these.
    qint64 nextTextMessageId() override { return m_dao->nextTextMessageId(); }
    TextMessage lastTextMessageByUserIdAndRoomId(qint64 userId, qint64 roomId) override
    {
        return m_dao->lastTextMessageByUserIdAndRoomId(userId, roomId);
    }
    TextMessageSet selectLatestTextMessagesInRoom(qint64 roomId, qint64 greaterThanId, int limit) override
    {
        return m_dao->selectLatestTextMessagesInRoom(roomId, greaterThanId, limit);
    }
    TextMessageSet selectTextMessagesByRoomIdsAndTextMessageType(const FlatSet<qint64>& roomIds,
                                                                 const TextMessageType& type) override
    {
        return m_dao->selectTextMessagesByRoomIdsAndTextMessageType(roomIds, type);
    }
    FlatSet<qint64> selectAllTextMessageIds() override { return m_dao->selectAllTextMessageIds(); }
    FlatSet<qint64> selectTextMessageIdsByUserId(qint64 userId) override
    {
        return m_dao->selectTextMessageIdsByUserId(userId);
    }
    FlatSet<qint64> selectTextMessageIdsByUserIdAndRoomId(qint64 userId, qint64 roomId) override
    {
        return m_dao->selectTextMessageIdsByUserIdAndRoomId(userId, roomId);
    }
    void walkTextMessages(qint64 firstId, const std::function<bool(const TextMessageHead&)>& take) override
    {
        m_dao->walkTextMessages(firstId, take);
    }
    qint64 textMessageCount() override { return m_dao->textMessageCount(); }

    void onUserJoinedOrLeft(qint64 userId, qint64 roomId)
    {
        m_lists.unread().onUserJoinedOrLeft(userId, roomId);
    }
    void clear();

    // What is costliest to derive again: unread messages, discussion charts and checksums. Unreadable bytes
    // give false, and may have been taken in part.
    QByteArray toByteArray();
    [[nodiscard]] bool fromByteArray(QByteArrayView bytes);

    QString toString();

private:
    void forEachCache(const auto& function)
    {
        function(m_hash);
        function(m_lists);
        function(m_authors);
        function(m_negativeParents);
        function(m_issues);
        function(m_preloader);
    }

    // The function picks from the ids of the thread, which ascend.
    TextMessageSet selectInThread(qint64 roomId, qint64 parentId, const auto& pickIds);
    void forgetMessages(const FlatSet<qint64>& textMessageIds);

    TextMessageDao* m_dao;
    TextMessageHash m_hash;
    MessageLists m_lists;
    UserIdsByRoomIdCache m_authors;
    NegativeParentCache m_negativeParents;
    IssueChartCache m_issues;
    RoomPreloader m_preloader;
};

} // namespace storage_cache_impl
