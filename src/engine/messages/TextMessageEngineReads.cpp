// The reading half of TextMessageEngine.

#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "storage/Storage.h"
#include "storage/TextMessageDao.h"

// Gives a null message for an id that does not exist. broughtUpToDate and
// discussionTextMessageIdsByTopLevelTextMessageId both test for that.
TextMessage TextMessageEngine::findTextMessageByTextMessageId(qint64 textMessageId) const
{
    return m_storage->textMessageDao()->findTextMessageByTextMessageId(textMessageId);
}

TextMessage TextMessageEngine::lastTextMessageByUserIdAndRoomId(qint64 userId, qint64 roomId) const
{
    return m_storage->textMessageDao()->lastTextMessageByUserIdAndRoomId(userId, roomId);
}

TextMessage TextMessageEngine::lastTopLevelTextMessageInRoom(qint64 roomId) const
{
    return m_storage->textMessageDao()->lastTopLevelTextMessageInRoom(roomId);
}

// Loads first and filters afterwards, because the room to check is known only from the loaded
// message. Ids from rooms the user is not in disappear without an error, so the result can be
// smaller than the request.
TextMessageSet TextMessageEngine::textMessagesByTextMessageIdsAndUserId(const FlatSet<qint64>& textMessageIds,
                                                                        qint64 userId) const
{
    const RoomEngine* rooms = m_engine->roomEngine();
    TextMessageSet messages = m_storage->textMessageDao()->selectTextMessagesByTextMessageIds(textMessageIds);
    messages.removeIf(
        [&](const TextMessage& message) { return !rooms->isUserInRoom(userId, message.m_roomId); });
    return messages;
}

// The last-modified map of the room decides for each message whether it is kept, loaded again or
// dropped, so only changed messages cost a read. Say message 7 is held with time 1000: if the map
// has 1000 it stays, if it has 1200 it is loaded again, and if it has no entry for 7 it is
// dropped. The order of the remaining messages does not change.
QList<TextMessage> TextMessageEngine::broughtUpToDate(QList<TextMessage> messages, qint64 userId) const
{
    // A message with room id 0 equals this start value, so it meets the empty map and is dropped.
    qint64 roomId = 0;
    EntityIdToLastModifiedMap times; // of that room; empty if it is not his
    for (TextMessage& message : messages) {
        // The map is kept for as long as the room stays the same. A list grouped by room fetches
        // each map once; rooms in the order A, B, A fetch that of A twice, which is slower but
        // gives the same answer.
        if (message.m_roomId != roomId) {
            roomId = message.m_roomId;
            // Membership is asked for now, not when the messages were first read, so those of a
            // room the user has left since are dropped.
            times = m_engine->roomEngine()->isUserInRoom(userId, roomId)
                        ? textMessageIdToLastModifiedMap(roomId)
                        : EntityIdToLastModifiedMap();
        }
        const auto current = times.find(message.m_textMessageId);
        // No entry means that the message has left the room or that the room is not one of the
        // user's. It is only blanked here, as removing it would upset the running loop; all blanks
        // go together afterwards.
        if (current == times.end())
            message = TextMessage();
        else if (current->utcMillis != message.m_lastModifiedUtcMillis)
            message = findTextMessageByTextMessageId(message.m_textMessageId);
    }
    messages.removeIf([](const TextMessage& message) { return message.isNull(); });
    return messages;
}

FlatSet<qint64> TextMessageEngine::textMessageIdsInRoomsOfUser(const FlatSet<qint64>& textMessageIds,
                                                               qint64 userId) const
{
    // Saves asking for the user's rooms when there is nothing to find.
    if (textMessageIds.isEmpty())
        return {};
    // Each room gives its ids in ascending order, but the joined list need not be ascending: 1 and
    // 9 from one room may be followed by 4 from the next. It becomes a set on return.
    QList<qint64> found;
    for (const qint64 roomId : m_engine->userToRoomRelationEngine()->roomIdsByUserId(userId))
        found.append(textMessageIdsInRoom(textMessageIds, roomId));
    return found;
}

// The shorter of the two is walked, and the longer searched.
QList<qint64> TextMessageEngine::textMessageIdsInRoom(const FlatSet<qint64>& textMessageIds,
                                                      qint64 roomId) const
{
    // The bounds below come from the first and the last id, so there has to be at least one.
    if (textMessageIds.isEmpty())
        return {};
    // This local map has to outlive the two iterators taken from it.
    const EntityIdToLastModifiedMap inRoom = textMessageIdToLastModifiedMap(roomId);
    // Only entries between the smallest and the greatest requested id can match. If 5 and 900 are
    // requested and the room holds 1 to 1000 without gaps, the window has 896 entries; 2 is less
    // than 896, so the two ids are walked and looked up. With 100 ids and a window of 3 entries,
    // the entries are walked instead.
    const auto begin = inRoom.lowerBound(textMessageIds.first());
    const auto end = inRoom.upperBound(textMessageIds.last());
    QList<qint64> found;
    // Both walks go up by id, so the promised ascending order holds whichever is chosen. On a tie
    // the entries are walked.
    if (textMessageIds.size() < end - begin) {
        std::ranges::copy_if(textMessageIds, std::back_inserter(found),
                             [&](qint64 id) { return inRoom.contains(id); });
        return found;
    }
    for (auto entry = begin; entry != end; ++entry) {
        if (textMessageIds.contains(entry->id))
            found.append(entry->id);
    }
    return found;
}

TextMessageSet TextMessageEngine::textMessagesByRoomIdsAndTextMessageType(const FlatSet<qint64>& roomIds,
                                                                          TextMessageType type) const
{
    return m_storage->textMessageDao()->selectTextMessagesByRoomIdsAndTextMessageType(roomIds, type);
}

// Takes no user and checks no membership, and neither do the two methods after it: that is up to
// the caller.
TextMessageSet TextMessageEngine::latestTextMessagesInRoom(qint64 roomId, qint64 greaterThanId,
                                                           int limit) const
{
    return m_storage->textMessageDao()->selectLatestTextMessagesInRoom(roomId, greaterThanId, limit);
}

TextMessageSet TextMessageEngine::previousTextMessagesInRoom(qint64 roomId, qint64 parentId,
                                                             qint64 boundaryId, int limit) const
{
    return m_storage->textMessageDao()->selectPreviousTextMessagesInRoom(roomId, parentId, boundaryId, limit);
}

TextMessageSet TextMessageEngine::nextTextMessagesInRoom(qint64 roomId, qint64 parentId, qint64 boundaryId,
                                                         int limit) const
{
    return m_storage->textMessageDao()->selectNextTextMessagesInRoom(roomId, parentId, boundaryId, limit);
}

LongWork<> TextMessageEngine::loadRooms() const
{
    return m_loadingOfRooms->wait();
}

// broughtUpToDate and textMessageIdsInRoom rely on this map for what belongs to the room: an id
// without an entry counts as not in it.
EntityIdToLastModifiedMap TextMessageEngine::textMessageIdToLastModifiedMap(qint64 roomId) const
{
    return m_storage->textMessageDao()->textMessageIdToLastModifiedMap(roomId);
}

DiscussionChart TextMessageEngine::discussionChartByRoomId(qint64 roomId) const
{
    return m_storage->textMessageDao()->discussionChartByRoomId(roomId);
}

// Works in slices and gives up its turn after each unfinished one, so a long room does not hold up
// everything else. If the chart is ready, the first call gives true and the loop never waits. The
// engine has to outlive the wait, since the coroutine keeps only a pointer to it.
LongWork<> TextMessageEngine::loadDiscussions(qint64 roomId) const
{
    while (!preloadDiscussionChart(roomId))
        co_await nextTurn();
}

bool TextMessageEngine::preloadDiscussionChart(qint64 roomId) const
{
    return m_storage->textMessageDao()->preloadDiscussionChart(roomId);
}

EntityIdToLastModifiedMap TextMessageEngine::textMessageIdToLastModifiedMap(qint64 roomId,
                                                                            const EntityIdRange& range) const
{
    return m_storage->textMessageDao()->textMessageIdToLastModifiedMap(roomId, range);
}

QByteArray TextMessageEngine::textMessageSummaryChecksum(qint64 roomId, int textMessagesPerPage) const
{
    return m_storage->textMessageDao()->textMessageSummaryChecksum(roomId, textMessagesPerPage);
}

// Goes from the message to its room and from there to the chart, because discussions are kept by
// room and not by message. In a long room, loadDiscussions should have been awaited before.
FlatSet<qint64> TextMessageEngine::discussionTextMessageIdsByTopLevelTextMessageId(qint64 textMessageId) const
{
    const TextMessage message = findTextMessageByTextMessageId(textMessageId);
    if (message.isNull()) {
        // The empty set merely accompanies the refusal; it does not say that the message has no
        // replies.
        refuse(EngineError::msgTextMessageNotFoundByTextMessageId(textMessageId));
        return {};
    }
    if (message.isComment()) {
        refuse(EngineError::msgTopLevelTextMessageExpectedByTextMessageId(textMessageId));
        return {};
    }
    return discussionChartByRoomId(message.m_roomId).childrenTextMessageIds(textMessageId);
}

UnreadTextMessagesSummary TextMessageEngine::unreadTextMessagesSummaryByUserId(qint64 userId) const
{
    return m_storage->textMessageDao()->unreadTextMessagesSummaryByUserId(userId);
}

// False can also come from a call that was too early and did nothing, so a caller repeats it, with
// PreloadPauseMs in between, until it gives true.
bool TextMessageEngine::preloadUnreadTextMessages(qint64 userId) const
{
    return m_storage->textMessageDao()->preloadUnreadTextMessages(userId);
}

int TextMessageEngine::unreadTextMessageCount(qint64 userId, qint64 roomId) const
{
    return m_storage->textMessageDao()->unreadTextMessageCount(userId, roomId);
}

FlatSet<qint64> TextMessageEngine::userIdsWhoCreatedTextMessagesInRoom(qint64 roomId) const
{
    return m_storage->textMessageDao()->selectUserIdsWhoCreatedTextMessagesInRoom(roomId);
}

IssueChart TextMessageEngine::issueChart(const IssueFilter& filter) const
{
    return m_storage->textMessageDao()->issueChart(filter);
}

qint64 TextMessageEngine::textMessageCount() const
{
    return m_storage->textMessageDao()->textMessageCount();
}
