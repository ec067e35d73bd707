/*
 * Builds entities with predictable values and stores them through the DAOs of a Storage. Each
 * function that stores one takes what the matching make function builds, inserts it and returns
 * that same entity, so a test can compare it with what it reads back. Users and rooms come first,
 * since memberships and messages carry their ids, and attachments carry those of a message.
 */
#include "support/storage/Entities.h"

namespace {

// The two times are the last fields of every entity that has them.
template<class Entity, class... Values>
Entity makeTimed(qint64 id, const Values&... values)
{
    // Id 7 gives the times 7000 and 7001, so they are the same in every run and grow with the id.
    // The values in between must follow the order of the entity's own fields.
    return Entity::of(id, values..., id * 1000, id * 1000 + 1);
}

// Shared by addMessage() and addReply(), which differ in where the room comes from and in the
// parent: 0 for a message that answers none.
TextMessage addMessage(Storage* storage, qint64 userId, qint64 roomId, const QString& text, qint64 parentId)
{
    TextMessageDao* dao = storage->textMessageDao();
    const TextMessage message = makeMessage(dao->nextTextMessageId(), userId, roomId, text, parentId);
    dao->insertTextMessage(message);
    return message;
}

} // namespace

User makeUser(qint64 userId, const QString& userName)
{
    // TestServer::logIn() relies on the hash being that of the name.
    return makeTimed<User>(userId, userName, User::passwordHash(userName), UserStatus::Active, false,
                           UserProperties());
}

Room makeRoom(qint64 roomId, RoomType type)
{
    // Room 5 is called "Room 5", so rooms with different ids have different names.
    return makeTimed<Room>(roomId, type, QString("Room %1").arg(roomId), RoomProperties());
}

UserToRoomRelation makeMembership(qint64 userId, qint64 roomId)
{
    // A membership is known by its two ids and has no times, so it does not go through
    // makeTimed().
    return UserToRoomRelation::of(userId, roomId, UserToRoomRelationProperties());
}

TextMessage makeMessage(qint64 textMessageId, qint64 userId, qint64 roomId, const QString& text,
                        qint64 parentId)
{
    return makeTimed<TextMessage>(textMessageId, userId, roomId, parentId, TextMessageType::Regular,
                                  TextMarkupType::TextPlain, text, TextMessageProperties());
}

Attachment makeAttachment(qint64 attachmentId, const TextMessage& message)
{
    // The room is copied from the message, so the two cannot disagree. The state is that of an
    // upload still under way.
    return makeTimed<Attachment>(attachmentId, message.m_textMessageId, message.m_roomId,
                                 AttachmentState::UploadFromClientToServerInProgress,
                                 QString("file%1.txt").arg(attachmentId), 42, QByteArray(20, 'c'),
                                 AttachmentProperties());
}

User addUser(Storage* storage, const QString& userName)
{
    const User user = makeUser(storage->userDao()->nextUserId(), userName);
    storage->userDao()->insertOrReplaceUser(user);
    return user;
}

Room addRoom(Storage* storage, const QList<User>& members, RoomType type)
{
    const Room room = makeRoom(storage->roomDao()->nextRoomId(), type);
    // The room is stored before the memberships that refer to it. Without members it simply stays
    // empty.
    storage->roomDao()->insertOrReplaceRoom(room);
    for (const User& member : members)
        addMembership(storage, member, room);
    return room;
}

UserToRoomRelation addMembership(Storage* storage, const User& user, const Room& room)
{
    const UserToRoomRelation membership = makeMembership(user.m_userId, room.m_roomId);
    storage->userToRoomRelationDao()->insertOrReplaceUserToRoomRelation(membership);
    return membership;
}

TextMessage addMessage(Storage* storage, const User& author, const Room& room, const QString& text)
{
    return addMessage(storage, author.m_userId, room.m_roomId, text, 0);
}

TextMessage addReply(Storage* storage, const User& author, const TextMessage& parent, const QString& text)
{
    // A reply lands in the room of its parent. Whether the author is a member there is not
    // checked.
    return addMessage(storage, author.m_userId, parent.m_roomId, text, parent.m_textMessageId);
}

Attachment addAttachment(Storage* storage, const TextMessage& message)
{
    const Attachment attachment = makeAttachment(storage->attachmentDao()->nextAttachmentId(), message);
    // Only the record is stored; no file is written for it.
    storage->attachmentDao()->insertAttachment(attachment);
    return attachment;
}
