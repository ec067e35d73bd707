// The text messages, and what is derived from them per room and per user. A larger id is a later message.
// A message is top-level when its parent id is 0, and otherwise a reply in the discussion of that parent.
#pragma once

#include "common/TimeRange.h"
#include "model/messages/DiscussionChart.h"
#include "model/messages/IssueChart.h"
#include "model/messages/IssueFilter.h"
#include "model/messages/TextMessage.h"
#include "model/messages/TextMessageSet.h"
#include "model/messages/TextMessageType.h"
#include "model/messages/UnreadTextMessagesSummary.h"
#include "model/sync/EntityIdRange.h"
#include "model/sync/EntityIdToLastModifiedMap.h"

// Of a message, the few numbers that a room's synchronisation and its list of authors are made of.
struct TextMessageHead
{
    qint64 m_textMessageId = 0;
    qint64 m_userId = 0;
    qint64 m_roomId = 0;
    qint64 m_lastModifiedUtcMillis = 0;
};

class TextMessageDao
{
public:
    virtual ~TextMessageDao() = default;

    virtual qint64 nextTextMessageId() = 0;
    virtual void insertTextMessage(const TextMessage& message) = 0;
    virtual void updateTextMessage(const TextMessage& message) = 0;
    // For a change of its type or of its properties, which are small where the text may be long. A failure
    // comes with the commit.
    virtual void updateAllButText(const TextMessage& message) { updateTextMessage(message); }

    // False when no row has been added, as for an id that is taken.
    virtual bool insertTextMessageIfNew(const TextMessage& message) = 0;

    // These throw while an attachment refers to one of the messages.
    virtual void deleteTextMessageByTextMessageId(qint64 textMessageId) = 0;
    virtual void deleteTextMessagesByUserId(qint64 userId) = 0;
    virtual void deleteTextMessagesByRoomId(qint64 roomId) = 0;
    virtual void deleteTextMessagesByRoomIdAndTextMessageIdRange(qint64 roomId,
                                                                 const EntityIdRange& range) = 0;

    virtual TextMessage findTextMessageByTextMessageId(qint64 textMessageId) = 0;
    virtual TextMessage lastTextMessageByUserIdAndRoomId(qint64 userId, qint64 roomId) = 0;
    virtual TextMessage lastTopLevelTextMessageInRoom(qint64 roomId) = 0;
    virtual TextMessageSet selectTextMessagesByTextMessageIds(const FlatSet<qint64>& textMessageIds) = 0;
    virtual TextMessageSet selectTextMessagesByRoomIdsAndTextMessageType(const FlatSet<qint64>& roomIds,
                                                                         const TextMessageType& type) = 0;

    virtual FlatSet<qint64> selectAllTextMessageIds() = 0;
    virtual FlatSet<qint64> selectTextMessageIdsByUserId(qint64 userId) = 0;
    virtual FlatSet<qint64> selectTextMessageIdsByUserIdAndRoomId(qint64 userId, qint64 roomId) = 0;
    virtual qint64 textMessageCount() = 0;

    // The newest messages, replies among them. Here and below a negative limit is no limit.
    virtual TextMessageSet selectLatestTextMessagesInRoom(qint64 roomId, qint64 greaterThanId, int limit) = 0;

    // The messages with this parent that are nearest to the boundary, without the boundary itself. No index
    // knows the parent: the database walks the room until it has found enough.
    virtual TextMessageSet selectPreviousTextMessagesInRoom(qint64 roomId, qint64 parentId, qint64 boundaryId,
                                                            int limit) = 0;
    virtual TextMessageSet selectNextTextMessagesInRoom(qint64 roomId, qint64 parentId, qint64 boundaryId,
                                                        int limit) = 0;

    // Such a message is neither a reply nor found under the parent 0.
    virtual QMap<qint64, FlatSet<qint64>> textMessageIdsByNegativeParentId(qint64 roomId) = 0;

    // From the first top-level message created at or after the start to the last one created before the end.
    // Null when either is missing; its ends are crossed when the span lies between two messages.
    virtual EntityIdRange topLevelTextMessageIdRangeByRoomIdAndCreatedTimeRange(qint64 roomId,
                                                                                const TimeRange& span) = 0;

    // What clients synchronise a room by.
    virtual EntityIdToLastModifiedMap textMessageIdToLastModifiedMap(qint64 roomId) = 0;
    virtual EntityIdToLastModifiedMap textMessageIdToLastModifiedMap(qint64 roomId,
                                                                     const EntityIdRange& range) = 0;
    virtual QByteArray textMessageSummaryChecksum(qint64 roomId, int pageSize) = 0;

    // The messages of all rooms in the order of their ids, from the given one on, as long as the function
    // gives true. It must not use the storage.
    virtual void walkTextMessages(qint64 firstId,
                                  const std::function<bool(const TextMessageHead&)>& take) = 0;

    // For a cache: does a few milliseconds of loading, and says whether it can now give the times and the
    // authors of any room at once. It answers without this too, but may take seconds for many rooms.
    virtual bool preloadRooms() { return true; }

    // These two leave the last-modified times alone. The second gives the ids that it has marked.
    virtual void setTextMessageReadTimestampsByTextMessageIds(const FlatSet<qint64>& textMessageIds,
                                                              qint64 userId, qint64 readUtcMillis) = 0;
    virtual FlatSet<qint64> setReadTimestampsForUnreadTextMessagesInRoom(qint64 roomId, qint64 userId,
                                                                         qint64 readUtcMillis) = 0;

    // The messages without the user's read mark, his own too, in the rooms of which he is a member. Replies
    // that nobody comes upon, since what they answer has gone, are left out. preloadUnreadTextMessages does
    // a few milliseconds of the work, for a cache, and gives true when all is done.
    virtual UnreadTextMessagesSummary unreadTextMessagesSummaryByUserId(qint64 userId) = 0;
    virtual bool preloadUnreadTextMessages(qint64 /*userId*/) { return true; }
    virtual int unreadTextMessageCount(qint64 userId, qint64 roomId) = 0;

    // The messages of a room in the order of their ids, from the given one on, as long as the function gives
    // true. It must not use the storage.
    using TakeReadMarks = std::function<bool(qint64 textMessageId, qint64 parentId, qint64 createdUtcMillis,
                                             const TextMessageReadTimestamps& marks)>;
    virtual void walkReadMarks(qint64 roomId, qint64 firstId, const TakeReadMarks& take) = 0;
    virtual FlatSet<qint64> selectUserIdsWhoCreatedTextMessagesInRoom(qint64 roomId) = 0;
    virtual QMap<qint64, qint64> textMessageCountByUserIdInRoom(qint64 roomId) = 0;

    // preloadDiscussionChart does a few milliseconds of the work, for a cache, and gives true when all is
    // done.
    virtual DiscussionChart discussionChartByRoomId(qint64 roomId) = 0;
    virtual bool preloadDiscussionChart(qint64 /*roomId*/) { return true; }

    // The messages of a room in the order of their ids, from the given one on, as long as the function gives
    // true. It must not use the storage.
    virtual void walkDiscussions(
        qint64 roomId, qint64 firstId,
        const std::function<bool(qint64 textMessageId, qint64 parentId, qint64 createdUtcMillis)>& take) = 0;

    virtual IssueChart issueChart(const IssueFilter& filter) = 0;
};
