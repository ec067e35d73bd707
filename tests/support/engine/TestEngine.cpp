/*
 * Puts an engine on top of a cached temporary database and fills it with test entities. Most add
 * methods take the next free id, build an entity, create it through the engine part in charge and
 * return it, so that later calls can refer to it. A create that fails is noted as a test failure,
 * but the method still returns. Reading back with SQL goes around the cache, and therefore commits
 * first.
 */
#include "support/engine/TestEngine.h"

#include "storage_cache/StorageCache.h"
#include "support/Test.h"
#include "support/storage/Entities.h"

TestEngine::TestEngine(const EngineDelays& delays)
{
    auto storage = std::make_unique<StorageCache>(m_database.open());
    // The pointer is taken before ownership moves to the engine, and is valid as long as the
    // engine lives. The database is declared before the engine and so is destroyed after it.
    m_storage = storage.get();
    m_engine = std::make_unique<Engine>(std::move(storage), delays);
}

User TestEngine::addUser(const QString& userName, UserStatus status)
{
    User user = makeUser(users()->nextUserId(), userName);
    // Set before the user is created, so no later update, with an event of its own, is needed.
    user.m_status = status;
    EXPECT_TRUE(users()->createUser(user));
    return user;
}

User TestEngine::addAdmin(const QString& userName, UserStatus status)
{
    User user = makeUser(users()->nextUserId(), userName);
    user.m_status = status;
    user.m_isAdmin = true;
    EXPECT_TRUE(users()->createUser(user));
    return user;
}

Room TestEngine::addRoom(const QList<User>& members)
{
    const Room room = makeRoom(rooms()->nextRoomId());
    // The memberships are handed over in the same call as the room, and carry the id it was just
    // given.
    UserToRoomRelationSet relations;
    for (const User& member : members)
        relations.insert(makeMembership(member.m_userId, room.m_roomId));
    EXPECT_TRUE(rooms()->createRoom(room, relations));
    return room;
}

Room TestEngine::addPrivateRoom(const User& first, const User& second)
{
    EXPECT_TRUE(rooms()->createPrivateRoom(first.m_userId, second.m_userId));
    // The call above tells only whether it succeeded, so the room is read back. This relies on the
    // newest room being the last in the list.
    return rooms()->allRooms().last();
}

UserToRoomRelation TestEngine::addMember(const User& user, const Room& room)
{
    const UserToRoomRelation relation = makeMembership(user.m_userId, room.m_roomId);
    EXPECT_TRUE(memberships()->createUserToRoomRelation(relation));
    return relation;
}

UserToRoomRelation TestEngine::addModerator(const User& user, const Room& room)
{
    UserToRoomRelation relation = makeMembership(user.m_userId, room.m_roomId);
    // Part of the new membership from the start, not a later promotion.
    relation.m_properties.m_isModerator = true;
    EXPECT_TRUE(memberships()->createUserToRoomRelation(relation));
    return relation;
}

TextMessage TestEngine::addMessage(const User& author, const Room& room, const QString& text)
{
    const TextMessage message =
        makeMessage(messages()->nextTextMessageId(), author.m_userId, room.m_roomId, text);
    EXPECT_TRUE(messages()->createTextMessage(message));
    return message;
}

TextMessage TestEngine::addReply(const User& author, const TextMessage& parent, const QString& text)
{
    // A reply goes into its parent's room, and the last argument links it to the parent.
    const TextMessage reply = makeMessage(messages()->nextTextMessageId(), author.m_userId, parent.m_roomId,
                                          text, parent.m_textMessageId);
    EXPECT_TRUE(messages()->createTextMessage(reply));
    return reply;
}

Attachment TestEngine::addAttachment(const TextMessage& message)
{
    // This id comes straight from the storage, unlike the others, which an engine part hands out.
    const Attachment attachment = makeAttachment(m_storage->attachmentDao()->nextAttachmentId(), message);
    EXPECT_TRUE(attachments()->createAttachment(attachment, /*isNewlyCreated=*/true));
    return attachment;
}

QStringList TestEngine::query(const QString& sql) const
{
    // The query reads the database file, which would not show writes that are not committed yet.
    m_storage->commit();
    return m_database.query(sql);
}
