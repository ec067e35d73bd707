// Small entities for tests. make... builds one; add... also takes the next id and stores it, through
// whichever Storage it is given. An entity is created at 1000 times its id, and changed a millisecond later.
//
//     const User ann = addUser(storage, "ann");
//     const Room room = addRoom(storage, {ann});
//     const TextMessage question = addMessage(storage, ann, room, "Lunch?");
//     addReply(storage, ann, question);
#pragma once

#include "storage/AttachmentDao.h"
#include "storage/RoomDao.h"
#include "storage/Storage.h"
#include "storage/TextMessageDao.h"
#include "storage/UserDao.h"
#include "storage/UserToRoomRelationDao.h"

// Active, no administrator; his password is his name.
User makeUser(qint64 userId, const QString& userName);
Room makeRoom(qint64 roomId, RoomType type = RoomType::Public);
UserToRoomRelation makeMembership(qint64 userId, qint64 roomId);

// Regular, plain, and read by nobody.
TextMessage makeMessage(qint64 textMessageId, qint64 userId, qint64 roomId, const QString& text = "Hello",
                        qint64 parentId = 0);
Attachment makeAttachment(qint64 attachmentId, const TextMessage& message);

User addUser(Storage* storage, const QString& userName);
Room addRoom(Storage* storage, const QList<User>& members = {}, RoomType type = RoomType::Public);
UserToRoomRelation addMembership(Storage* storage, const User& user, const Room& room);
TextMessage addMessage(Storage* storage, const User& author, const Room& room, const QString& text = "Hello");
TextMessage addReply(Storage* storage, const User& author, const TextMessage& parent,
                     const QString& text = "Indeed");
Attachment addAttachment(Storage* storage, const TextMessage& message);
