/*
 * Draws one random write at a time and hands it back as a function that can be run on any storage.
 * All drawing is done while the write is made, and the function holds copies of what was drawn, so
 * it asks the same of each storage it is run on. The storage given to the constructor is read to
 * find messages and attachments to aim at, so a draw also depends on what that storage holds at
 * the moment. New message and attachment ids are counted up here, and a number is spent even if
 * its write is refused.
 */
#include "RandomWrites.h"

#include "storage/AttachmentDownloadTaskDao.h"
#include "storage/AttachmentUploadTaskDao.h"
#include "storage/ServerPropertyDao.h"

using Write = RandomWrites::Write;

Write RandomWrites::next()
{
    struct Kind
    {
        int percent;
        Write (RandomWrites::*make)();
    };
    // The shares must add up to 100, or a high draw would run past the end of the table.
    static constexpr Kind kinds[] = {
        {5, &RandomWrites::writeUser},        {4, &RandomWrites::writeRoom},
        {10, &RandomWrites::writeMembership}, {28, &RandomWrites::insertMessage},
        {20, &RandomWrites::updateMessage},   {4, &RandomWrites::markRead},
        {7, &RandomWrites::deleteMessage},    {9, &RandomWrites::insertAttachment},
        {7, &RandomWrites::changeAttachment}, {4, &RandomWrites::writeTaskOrProperty},
        {2, &RandomWrites::deleteInBulk},
    };
    const Kind* kind = kinds;
    // A draw of 17 passes users, which leaves 12, and rooms, which leaves 8, and stops at
    // memberships, whose share is 10. All draws from 10 to 19 end there.
    for (qint64 rest = pick(100); rest > kind->percent; ++kind)
        rest -= kind->percent;
    return (this->*kind->make)();
}

Write RandomWrites::writeUser()
{
    // Twelve names for six ids, so a name can turn up that another user already has.
    User user = makeUser(pick(UserCount), QString("user%1").arg(pick(2 * UserCount)));
    user.m_isAdmin = oneIn(3);
    if (oneIn(5))
        return [=](Storage* s) { s->userDao()->deleteUserByUserId(user.m_userId); };
    return [=](Storage* s) { s->userDao()->insertOrReplaceUser(user); };
}

Write RandomWrites::writeRoom()
{
    // The type is drawn anew each time, so writing an existing id can turn a public room private.
    const Room room = makeRoom(pick(RoomCount), oneIn(2) ? RoomType::Public : RoomType::Private);
    if (oneIn(5))
        return [=](Storage* s) { s->roomDao()->deleteRoomByRoomId(room.m_roomId); };
    return [=](Storage* s) { s->roomDao()->insertOrReplaceRoom(room); };
}

Write RandomWrites::writeMembership()
{
    // Only 30 pairs are possible, and neither the user nor the room need exist.
    const qint64 userId = pick(UserCount);
    const qint64 roomId = pick(RoomCount);
    if (oneIn(3))
        return [=](Storage* s) {
            s->userToRoomRelationDao()->deleteUserToRoomRelationByUserIdAndRoomId(userId, roomId);
        };
    UserToRoomRelation membership = makeMembership(userId, roomId);
    membership.m_properties.m_isPinned = oneIn(2);
    return [=](Storage* s) { s->userToRoomRelationDao()->insertOrReplaceUserToRoomRelation(membership); };
}

// Replies go to other replies, to other rooms and to nothing as well.
Write RandomWrites::insertMessage()
{
    const TextMessage parent = someMessage();
    TextMessage message = makeMessage(++m_lastMessageId, pick(UserCount), parent.m_roomId);
    // If the message found is itself a reply, three in four answer its parent and become its
    // siblings, and one in four answers the reply. With 7 answering 3, the new message answers
    // mostly 3 and sometimes 7.
    if (oneIn(3))
        message.m_parentTextMessageId =
            parent.isComment() && !oneIn(4) ? parent.m_parentTextMessageId : parent.m_textMessageId;
    else if (oneIn(10))
        message.m_parentTextMessageId = -1;
    // A reply stays in the room of the message found, but for one in eight. Any other message may
    // go to any room.
    if (!message.isComment() || oneIn(8))
        message.m_roomId = pick(RoomCount);
    fillProperties(&message);
    return [=](Storage* s) { s->textMessageDao()->insertTextMessage(message); };
}

Write RandomWrites::updateMessage()
{
    // Starts from a copy of the message found, so fields that are not touched below keep their
    // values.
    TextMessage message = someMessage();
    fillProperties(&message);
    // Adds 0, 1 or 2, so in a third of the cases the contents may change while the time does not.
    message.m_lastModifiedUtcMillis += pick(3) - 1;
    // clang-format off
    switch (pick(12)) {
    // Five draws of twelve change one more field; 6 to 12 match no case and leave it at that.
    case 1: message.m_roomId = pick(RoomCount); break;
    case 2: message.m_userId = pick(UserCount); break;
    // Zero makes a reply stand alone. The other choice may be an id that is not stored, or the
    // message's own.
    case 3: message.m_parentTextMessageId = oneIn(2) ? 0 : anyMessageId(); break;
    // Puts the order of creation at odds with the order of the ids.
    case 4: message.m_createdUtcMillis = anyMessageId() * 1000; break;
    // This also takes away the entry that fillProperties has just added.
    case 5: message.m_properties.m_textMessageReadTimestamps.clear(); break;
    }
    // clang-format on
    return [=](Storage* s) { s->textMessageDao()->updateTextMessage(message); };
}

Write RandomWrites::markRead()
{
    const qint64 userId = pick(UserCount);
    const qint64 roomId = pick(RoomCount);
    if (oneIn(3))
        return [=](Storage* s) {
            s->textMessageDao()->setReadTimestampsForUnreadTextMessagesInRoom(roomId, userId, 7);
        };
    // Holds one to three ids, as equal ones fall together, and the last may belong to nothing.
    const FlatSet<qint64> ids = {someMessage().m_textMessageId, someMessage().m_textMessageId,
                                 anyMessageId()};
    return [=](Storage* s) {
        s->textMessageDao()->setTextMessageReadTimestampsByTextMessageIds(ids, userId, 8);
    };
}

Write RandomWrites::deleteMessage()
{
    const qint64 id = someMessage().m_textMessageId;
    // One in four leaves the attachments alone, so the storage is asked to delete a message that
    // may still have some.
    const bool hasAttachmentsDeleted = !oneIn(4);
    return [=](Storage* s) {
        if (hasAttachmentsDeleted)
            s->attachmentDao()->deleteAttachmentsByTextMessageId(id);
        s->textMessageDao()->deleteTextMessageByTextMessageId(id);
    };
}

Write RandomWrites::insertAttachment()
{
    // One in eight takes an id that may be in use already, which makes the insertion a duplicate.
    const Attachment attachment =
        makeAttachment(oneIn(8) ? anyAttachmentId() : ++m_lastAttachmentId, someMessage());
    return [=](Storage* s) { s->attachmentDao()->insertAttachment(attachment); };
}

Write RandomWrites::changeAttachment()
{
    const qint64 id = anyAttachmentId();
    if (oneIn(3))
        return [=](Storage* s) { s->attachmentDao()->deleteAttachmentByAttachmentId(id); };
    Attachment attachment = m_storage->attachmentDao()->findAttachmentByAttachmentId(id);
    // An id that is not stored still gives an update, of an attachment made up here. One in three
    // of the stored ones is replaced in the same way, which can move it to another message.
    if (attachment.isNull() || oneIn(3))
        attachment = makeAttachment(id, someMessage());
    attachment.m_lastModifiedUtcMillis += pick(1000);
    return [=](Storage* s) { s->attachmentDao()->updateAttachment(attachment); };
}

// A task keeps its attachment from being deleted, so they are given to a few only.
Write RandomWrites::writeTaskOrProperty()
{
    const qint64 id = pick(3);
    const QString text = QString::number(pick(1000));
    // All five are built and one is returned. Id and text are drawn beforehand, because a function
    // that drew while running would do something different on each storage.
    const Write writes[] = {
        [=](Storage* s) {
            s->attachmentUploadTaskDao()->insertOrReplaceAttachmentUploadTask(
                AttachmentUploadTask::of(id, text, AttachmentUploadTaskState::Paused));
        },
        [=](Storage* s) {
            s->attachmentDownloadTaskDao()->insertOrReplaceAttachmentDownloadTask(
                AttachmentDownloadTask::of(id, text, AttachmentDownloadTaskState::Paused));
        },
        [=](Storage* s) { s->attachmentUploadTaskDao()->deleteAttachmentUploadTaskByAttachmentId(id); },
        [=](Storage* s) { s->attachmentDownloadTaskDao()->deleteAttachmentDownloadTaskByAttachmentId(id); },
        [=](Storage* s) {
            s->serverPropertyDao()->insertOrReplaceServerProperty(
                ServerProperty::fromServerId(text.toUtf8()));
        },
    };
    // pick counts from 1, the array from 0.
    return writes[pick(std::size(writes)) - 1];
}

Write RandomWrites::deleteInBulk()
{
    const qint64 userId = pick(UserCount);
    const qint64 roomId = pick(RoomCount);
    const qint64 firstId = someMessage().m_textMessageId;
    FlatSet<qint64> attachmentIds;
    // Draws until a quarter of the count are different ids: with 40 attachments, 10 ids. The loop
    // ends because there are 41 to draw from. Below 4 the quarter is 0 and the set stays empty.
    while (attachmentIds.size() < m_lastAttachmentId / 4)
        attachmentIds.insert(anyAttachmentId());
    const Write writes[] = {
        [=](Storage* s) { s->attachmentDao()->deleteAttachmentsByRoomId(roomId); },
        [=](Storage* s) { s->attachmentDao()->deleteAttachmentsByAttachmentIds(attachmentIds); },
        [=](Storage* s) { s->textMessageDao()->deleteTextMessagesByRoomId(roomId); },
        [=](Storage* s) {
            // The room is drawn apart from the message, so the range may begin at a message of
            // another room.
            s->textMessageDao()->deleteTextMessagesByRoomIdAndTextMessageIdRange(
                roomId, EntityIdRange::of(firstId, firstId + 9));
        },
        [=](Storage* s) {
            // What hangs on the room goes before the room itself: attachments, then messages, then
            // the membership of every user id that can be drawn.
            s->attachmentDao()->deleteAttachmentsByRoomId(roomId);
            s->textMessageDao()->deleteTextMessagesByRoomId(roomId);
            for (qint64 memberId = 1; memberId <= UserCount; ++memberId)
                s->userToRoomRelationDao()->deleteUserToRoomRelationByUserIdAndRoomId(memberId, roomId);
            s->roomDao()->deleteRoomByRoomId(roomId);
        },
        [=](Storage* s) {
            // The same order for a user, whose memberships are deleted for every room id that can
            // be drawn.
            s->attachmentDao()->deleteAttachmentsByUserId(userId);
            s->textMessageDao()->deleteTextMessagesByUserId(userId);
            for (qint64 leftRoomId = 1; leftRoomId <= RoomCount; ++leftRoomId)
                s->userToRoomRelationDao()->deleteUserToRoomRelationByUserIdAndRoomId(userId, leftRoomId);
            s->userDao()->deleteUserByUserId(userId);
        },
    };
    return writes[pick(std::size(writes)) - 1];
}

// Mostly one that is stored.
TextMessage RandomWrites::someMessage()
{
    const FlatSet<qint64> ids = m_storage->textMessageDao()->selectAllTextMessageIds();
    // Callers can't rely on the message being stored. One in twenty, and each one while there are
    // no messages, is made up, with an id of at most one past the last.
    if (ids.isEmpty() || oneIn(20))
        return makeMessage(anyMessageId(), 1, 1);
    return m_storage->textMessageDao()->findTextMessageByTextMessageId(ids.toList().at(pick(ids.size()) - 1));
}

void RandomWrites::fillProperties(TextMessage* message)
{
    // The last two are hard to get back from a database as they went in.
    const QString texts[] = {"Hello", QString(), "Grüße", QString(2, QChar::ByteOrderMark), QChar(0xd800)};
    // QString() is null and not merely empty. The last text is half of a surrogate pair, which has
    // no valid form in UTF-8.
    message->m_text = texts[pick(std::size(texts)) - 1];
    message->m_textMessageType = oneIn(5) ? TextMessageType::Issue : TextMessageType::Regular;
    message->m_properties.m_issueStatus = oneIn(2) ? IssueStatus::Done : IssueStatus::Backlog;
    message->m_properties.m_issueAssignees = {pick(UserCount)};
    // Added to the entries that are there, so a message updated repeatedly gathers readers, while
    // the assignees above are replaced.
    message->m_properties.m_textMessageReadTimestamps.insert(pick(UserCount), pick(1000));
}
