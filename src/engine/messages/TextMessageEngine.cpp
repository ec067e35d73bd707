/*
 * Creates, changes and deletes text messages and records who has read them. Changes to single
 * messages are checked, written through the dao and then announced, while the bulk deletions by
 * user, room or id range only write and report to m_changes. A discussion is deleted in two parts:
 * deletionOrder() puts replies before the message they answer, and deleteSingleTextMessage()
 * removes one message with its attachments. DeletionKeeper uses the same two for its slices, so
 * their order and results matter there too.
 */
#include "engine/messages/TextMessageEngine.h"

#include "common/TimeUtil.h"
#include "engine/ChangeCounter.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/EngineEvents.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "storage/Storage.h"
#include "storage/TextMessageDao.h"

#include <QDateTime>

namespace {

// Whoever hears of the deletion of one attachment may look at all that are left. For thousands that takes
// minutes, so more than these go in one step, like those of a room's history.
constexpr int MaxAttachmentsDeletedSingly = 100;

} // namespace

TextMessageEngine::TextMessageEngine(const EngineContext& context)
    : SubEngine(context),
      m_loadingOfRooms(std::make_unique<SharedPreparation>(
          context.longWork, [messages = m_storage->textMessageDao()] { return messages->preloadRooms(); })),
      m_readMarkNews(context)
{
}

qint64 TextMessageEngine::nextTextMessageId()
{
    return m_storage->textMessageDao()->nextTextMessageId();
}

TextMessage TextMessageEngine::createTextMessage(qint64 userId, qint64 roomId, qint64 parentTextMessageId,
                                                 TextMessageType type, TextMarkupType markupType,
                                                 const QString& text, const TextMessageProperties& properties)
{
    // One instant for all, so that the edit time and the sender's own read mark agree with the
    // times given to the message.
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    TextMessage message = TextMessage::of(nextTextMessageId(), userId, roomId, parentTextMessageId, type,
                                          markupType, text, properties, now, now);

    // The properties come from the sender, who must not read or react in the name of others.
    message.m_properties.m_lastEditedUtcMillis = now;
    // Replaces the whole map: at first only the sender has read the message.
    message.m_properties.m_textMessageReadTimestamps = {{userId, now}};
    message.m_properties.m_textMessageUserReactions = {};

    return createTextMessage(message) ? message : TextMessage();
}

// Takes the message as it is, with its id, times, marks and reactions. Only the overload above
// resets them.
bool TextMessageEngine::createTextMessage(const TextMessage& message)
{
    if (!checkCanBeCreated(message)) {
        qDebug() << "doCreateTextMessage failed";
        return false;
    }

    insert(message);
    announce(TextMessagesCreatedEngineEvent(TextMessageSet(message), /*isNewlyCreated=*/true));
    return true;
}

bool TextMessageEngine::updateTextMessage(const TextMessage& message)
{
    const TextMessage stored = findTextMessageByTextMessageId(message.m_textMessageId);
    if (stored.isNull())
        return refuse(EngineError::msgTextMessageNotFoundByTextMessageId(message.m_textMessageId));
    if (!checkSenderAndRoomExist(message))
        return false;

    // If the keys or the parent differ, the stored message goes like any deleted one, with its
    // replies and attachments, and is then inserted with the new values. Listeners hear of the
    // deletions before the update.
    if (TextMessage::isEqualByDatabaseKeysAndParent(message, stored)) {
        m_storage->textMessageDao()->updateTextMessage(message);
    } else {
        qWarning() << "TextMessage database keys or parent changed";
        deleteTextMessageByTextMessageId(message.m_textMessageId);
        insert(message);
    }
    announce(
        TextMessagesUpdatedEngineEvent(TextMessageSet(message), TextMessageSet(stored), /*onlyForUserId=*/0));
    return true;
}

bool TextMessageEngine::deleteTextMessageByTextMessageId(qint64 textMessageId)
{
    const TextMessage message = findTextMessageByTextMessageId(textMessageId);
    if (message.isNull())
        return refuse(EngineError::msgTextMessageNotFoundByTextMessageId(textMessageId));

    // Without a limit the whole discussion goes in this one call. False means that a message with
    // many attachments is not finished yet, so it is tried again until it is.
    for (const qint64 id : deletionOrder(textMessageId, std::numeric_limits<qsizetype>::max())) {
        while (!deleteSingleTextMessage(id)) {
        }
    }
    return true;
}

// Any member can make a chain of replies as long as he likes, so there is no recursion. He
// can also close it into a ring, but as a message has one parent, a ring can only lead back to the first.
QList<qint64> TextMessageEngine::deletionOrder(qint64 textMessageId, qsizetype maxCount) const
{
    const DiscussionChart chart =
        discussionChartByRoomId(findTextMessageByTextMessageId(textMessageId).m_roomId);
    // Each message is met twice on the stack: first to put its replies on top of it, then, when
    // these are done, to be added to the order itself.
    struct Visit
    {
        qint64 m_id;
        bool m_areRepliesVisited = false;
    };
    QList<Visit> pending{Visit{textMessageId}};
    QList<qint64> order;
    // If 1 has the replies 2 and 3, and 2 has the reply 4, the order is 4, 2, 3, 1. Cut off at two
    // it is 4, 2, so even a partial order leaves no reply in the chart without its message.
    while (!pending.isEmpty() && order.size() < maxCount) {
        const qint64 id = pending.constLast().m_id;
        // Sets the mark and returns its former value, so the first visit falls through to the
        // replies.
        if (std::exchange(pending.last().m_areRepliesVisited, true)) {
            order.append(id);
            pending.removeLast();
            continue;
        }
        const QList<qint64> replyIds = chart.childrenTextMessageIds(id).toList();
        // Backwards, so that the first reply ends on top and is handled first.
        for (auto replyId = replyIds.crbegin(); replyId != replyIds.crend(); ++replyId) {
            // In a ring the first message would otherwise be pushed again and again, each time
            // with a fresh mark.
            if (*replyId != textMessageId)
                pending.append(Visit{*replyId});
        }
    }
    return order;
}

void TextMessageEngine::deleteTextMessagesByUserId(qint64 userId)
{
    m_storage->textMessageDao()->deleteTextMessagesByUserId(userId);
    // The user may have written in any room, so no single room can be named.
    m_changes->everythingChanged();
}

void TextMessageEngine::deleteTextMessagesByRoomId(qint64 roomId)
{
    m_storage->textMessageDao()->deleteTextMessagesByRoomId(roomId);
    // The authors are not looked at here, so the room counts as changed even if all of them were
    // members.
    m_changes->roomChanged(roomId);
}

void TextMessageEngine::deleteTextMessagesByRoomIdAndTextMessageIdRange(qint64 roomId,
                                                                        const EntityIdRange& range)
{
    m_storage->textMessageDao()->deleteTextMessagesByRoomIdAndTextMessageIdRange(roomId, range);
    m_changes->roomChanged(roomId);
}

void TextMessageEngine::setTextMessageReadTimestamps(qint64 readerUserId,
                                                     const QMap<qint64, qint64>& readUtcMillisById)
{
    TextMessageSet messages;
    TextMessageSet oldMessages;
    // An id that is refused is skipped, and the others still get their marks.
    for (const auto& [id, readUtcMillis] : readUtcMillisById.asKeyValueRange()) {
        TextMessage message = findTextMessageByTextMessageId(id);
        if (message.isNull()) {
            refuse(EngineError::msgTextMessageNotFoundByTextMessageId(id));
            continue;
        }
        if (!m_engine->roomEngine()->isUserInRoom(readerUserId, message.m_roomId)) {
            refuse(
                "Cannot set read timestamp because the reader is not related to the room in which the text "
                "message is located.");
            continue;
        }

        // Must come before the changes below, as the news needs the message without the new mark.
        oldMessages.insert(message);
        const qint64 now = QDateTime::currentMSecsSinceEpoch();
        // The time comes from the caller: one in the future becomes now, and a negative one
        // becomes 0. An earlier mark of the same reader is replaced.
        message.m_properties.m_textMessageReadTimestamps.insert(readerUserId,
                                                                std::clamp<qint64>(readUtcMillis, 0, now));
        message.m_lastModifiedUtcMillis = TimeUtil::timeOfNextChange(message.m_lastModifiedUtcMillis);
        m_storage->textMessageDao()->updateTextMessage(message);
        messages.insert(message);
    }

    // One call for all messages, so that their cost is weighed together.
    if (!messages.isEmpty())
        m_readMarkNews.tell(messages, oldMessages, readerUserId);
}

void TextMessageEngine::markAsReadTextMessagesByTextMessageIds(const FlatSet<qint64>& textMessageIds,
                                                               qint64 readerUserId)
{
    // This and the next method bypass m_readMarkNews: the dao writes the marks, and the event
    // names only the reader, not the messages.
    m_storage->textMessageDao()->setTextMessageReadTimestampsByTextMessageIds(
        textMessageIds, readerUserId, QDateTime::currentMSecsSinceEpoch());
    announce(TextMessagesMarkedAsReadEngineEvent(readerUserId));
}

void TextMessageEngine::markAsReadAllUnreadTextMessagesInRoom(qint64 roomId, qint64 readerUserId)
{
    m_storage->textMessageDao()->setReadTimestampsForUnreadTextMessagesInRoom(
        roomId, readerUserId, QDateTime::currentMSecsSinceEpoch());
    announce(TextMessagesMarkedAsReadEngineEvent(readerUserId));
}

bool TextMessageEngine::checkCanBeCreated(const TextMessage& message) const
{
    if (!findTextMessageByTextMessageId(message.m_textMessageId).isNull())
        return refuse(EngineError::msgTextMessageAlreadyExistsWithTextMessageId(message.m_textMessageId));
    return checkSenderAndRoomExist(message);
}

// A membership vouches for both, and is found faster than either.
bool TextMessageEngine::checkSenderAndRoomExist(const TextMessage& message) const
{
    // So a sender who is not a member passes too, provided that he and the room exist.
    return m_engine->roomEngine()->isUserInRoom(message.m_userId, message.m_roomId)
           || (checkUserExists(message.m_userId) && checkRoomExists(message.m_roomId));
}

void TextMessageEngine::insert(const TextMessage& message)
{
    m_storage->textMessageDao()->insertTextMessage(message);
    countAuthorsChanged(message);
}

bool TextMessageEngine::deleteSingleTextMessage(qint64 textMessageId)
{
    const TextMessage message = findTextMessageByTextMessageId(textMessageId);
    // Already gone is as good as deleted. False would make deleteTextMessageByTextMessageId() try
    // forever.
    if (message.isNull())
        return true;

    AttachmentEngine* attachments = m_engine->attachmentEngine();
    // One more than the limit is enough to tell that there are too many: 101 found means the
    // room's way, 100 or fewer means one by one.
    const AttachmentSet attached =
        attachments->nextAttachments(textMessageId, /*afterAttachmentId=*/0, MaxAttachmentsDeletedSingly + 1);
    if (attached.size() > MaxAttachmentsDeletedSingly) {
        // On false the message is neither counted nor announced as deleted. That is left to the
        // call that finishes it.
        if (!m_engine->roomEngine()->deleteTextMessages(message.m_roomId, {textMessageId}))
            return false;
    } else {
        for (const Attachment& attachment : attached)
            attachments->deleteAttachmentByAttachmentId(attachment.m_attachmentId);
        m_storage->textMessageDao()->deleteTextMessageByTextMessageId(textMessageId);
    }
    // The copy read at the start still knows the author and the room, which the storage no longer
    // does.
    countAuthorsChanged(message);
    announce(TextMessageDeletedEngineEvent(message));
    return true;
}

// Members see each other anyway. Anybody else they see only as long as the room holds a message of his.
void TextMessageEngine::countAuthorsChanged(const TextMessage& message)
{
    if (!m_engine->roomEngine()->isUserInRoom(message.m_userId, message.m_roomId))
        m_changes->roomChanged(message.m_roomId);
}
