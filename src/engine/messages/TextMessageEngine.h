// The text messages, with their discussions and read marks. The writes are in TextMessageEngine.cpp, the
// reads in TextMessageEngineReads.cpp.
#pragma once

#include "engine/messages/ReadMarkNews.h"
#include "model/messages/DiscussionChart.h"
#include "model/messages/IssueChart.h"
#include "model/messages/IssueFilter.h"
#include "model/messages/TextMessageSet.h"
#include "model/messages/UnreadTextMessagesSummary.h"
#include "model/sync/EntityIdToLastModifiedMap.h"
#include "tasks/SharedPreparation.h"

class TextMessageEngine : public SubEngine
{
public:
    explicit TextMessageEngine(const EngineContext& context);

    qint64 nextTextMessageId();

    // Created now, read by its sender alone, and without reactions. Null if the sender or the room does
    // not exist. The parent is not checked: discussions are kept room by room, so a reply to a message of
    // another room neither reaches that message nor appears under it.
    [[nodiscard]] TextMessage createTextMessage(qint64 userId, qint64 roomId, qint64 parentTextMessageId,
                                                TextMessageType type, TextMarkupType markupType,
                                                const QString& text, const TextMessageProperties& properties);

    // Both store the message as given, times included. An update to another sender, room or parent is a
    // deletion, replies and attachments included, and a new row under the same id.
    [[nodiscard]] bool createTextMessage(const TextMessage& message);
    [[nodiscard]] bool updateTextMessage(const TextMessage& message);

    // Its replies go first, to any depth, and before each message its attachments; each has its own event,
    // unless a message has very many attachments. If the database fails on the way, what has gone by then
    // stays gone, and what is left is whole.
    bool deleteTextMessageByTextMessageId(qint64 textMessageId);
    // For the DeletionKeeper, which does the same in slices: the message and all replies below it, each
    // behind its own replies, up to that count.
    QList<qint64> deletionOrder(qint64 textMessageId, qsizetype maxCount) const;
    // One that has gone already is passed over. With very many attachments it takes several calls: as long as
    // only some of them have gone, each gives false.
    [[nodiscard]] bool deleteSingleTextMessage(qint64 textMessageId);

    // Steps of a larger deletion, which announces itself: no events here. The attachments must be gone.
    void deleteTextMessagesByUserId(qint64 userId);
    void deleteTextMessagesByRoomId(qint64 roomId);
    void deleteTextMessagesByRoomIdAndTextMessageIdRange(qint64 roomId, const EntityIdRange& range);

    // Skips the messages that do not exist or are not in the reader's rooms. One event holds all others.
    void setTextMessageReadTimestamps(qint64 readerUserId, const QMap<qint64, qint64>& readUtcMillisById);

    ReadMarkNews* readMarkNews() { return &m_readMarkNews; }

    // These two leave the last-modified times alone, so clients do not learn of the marks.
    void markAsReadTextMessagesByTextMessageIds(const FlatSet<qint64>& textMessageIds, qint64 readerUserId);
    void markAsReadAllUnreadTextMessagesInRoom(qint64 roomId, qint64 readerUserId);

    TextMessage findTextMessageByTextMessageId(qint64 textMessageId) const;
    TextMessage lastTextMessageByUserIdAndRoomId(qint64 userId, qint64 roomId) const;
    TextMessage lastTopLevelTextMessageInRoom(qint64 roomId) const;
    // Only those in the user's rooms.
    TextMessageSet textMessagesByTextMessageIdsAndUserId(const FlatSet<qint64>& textMessageIds,
                                                         qint64 userId) const;
    // Such messages as they are now, for an answer that is put together while others write: each change has
    // been announced already, and must not be undone by an older state that comes behind it.
    QList<TextMessage> broughtUpToDate(QList<TextMessage> messages, qint64 userId) const;
    // Which of them are in the user's rooms, without loading one: for lists of any length from outside.
    FlatSet<qint64> textMessageIdsInRoomsOfUser(const FlatSet<qint64>& textMessageIds, qint64 userId) const;
    // The same for any room, in ascending order.
    QList<qint64> textMessageIdsInRoom(const FlatSet<qint64>& textMessageIds, qint64 roomId) const;
    TextMessageSet textMessagesByRoomIdsAndTextMessageType(const FlatSet<qint64>& roomIds,
                                                           TextMessageType type) const;

    // The newest messages, replies among them. Here and below a negative limit is no limit.
    TextMessageSet latestTextMessagesInRoom(qint64 roomId, qint64 greaterThanId, int limit) const;
    // The messages with this parent that are nearest to the boundary, without the boundary itself.
    TextMessageSet previousTextMessagesInRoom(qint64 roomId, qint64 parentId, qint64 boundaryId,
                                              int limit) const;
    TextMessageSet nextTextMessagesInRoom(qint64 roomId, qint64 parentId, qint64 boundaryId, int limit) const;

    // To be awaited before a question about the times or the authors of many rooms, which may take seconds
    // otherwise. However many wait for it, the rooms are loaded once.
    LongWork<> loadRooms() const;

    // These are shared with the cache: while one is held, a write to the room has to copy it.
    EntityIdToLastModifiedMap textMessageIdToLastModifiedMap(qint64 roomId) const;
    DiscussionChart discussionChartByRoomId(qint64 roomId) const;

    // To be awaited before a question about the discussions of a long room. preloadDiscussionChart does a few
    // milliseconds of that work, and gives true when all is done.
    LongWork<> loadDiscussions(qint64 roomId) const;
    bool preloadDiscussionChart(qint64 roomId) const;

    EntityIdToLastModifiedMap textMessageIdToLastModifiedMap(qint64 roomId, const EntityIdRange& range) const;
    QByteArray textMessageSummaryChecksum(qint64 roomId, int textMessagesPerPage) const;
    // The direct replies. Refused for a message that is a reply itself.
    FlatSet<qint64> discussionTextMessageIdsByTopLevelTextMessageId(qint64 textMessageId) const;

    // The summary may take a second for a user with a long history. preloadUnreadTextMessages does a few
    // milliseconds of that work, and gives true when all is done.
    UnreadTextMessagesSummary unreadTextMessagesSummaryByUserId(qint64 userId) const;
    bool preloadUnreadTextMessages(qint64 userId) const;
    // The pause between two such calls. Half of the time is left to others: a call that comes too early does
    // nothing.
    static constexpr int PreloadPauseMs = 1;
    int unreadTextMessageCount(qint64 userId, qint64 roomId) const;

    FlatSet<qint64> userIdsWhoCreatedTextMessagesInRoom(qint64 roomId) const;
    IssueChart issueChart(const IssueFilter& filter) const;
    qint64 textMessageCount() const;

private:
    [[nodiscard]] bool checkCanBeCreated(const TextMessage& message) const;
    [[nodiscard]] bool checkSenderAndRoomExist(const TextMessage& message) const;
    void insert(const TextMessage& message);
    void countAuthorsChanged(const TextMessage& message);

    const std::unique_ptr<SharedPreparation> m_loadingOfRooms;
    ReadMarkNews m_readMarkNews;
};
