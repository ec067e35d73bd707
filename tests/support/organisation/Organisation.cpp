/*
 * Fills an engine with a fixed set of users, rooms, messages and attachments, then lets a test
 * alter single parts of it. The constructor goes from users to rooms to messages, since the later
 * ones name the ids of the earlier. To change something, the present state is read from the
 * engine, the caller's function alters that copy, and the copy is written back. A write that fails
 * is reported as a failed expectation, and the code goes on.
 */
#include "support/organisation/Organisation.h"

#include "engine/Engine.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/UserEngine.h"
#include "support/Test.h"
#include "support/storage/Entities.h"

// GoogleTest finds this by the type of its argument, so a failed comparison shows the permission's
// display text.
void PrintTo(const Permission& permission, std::ostream* out)
{
    PrintTo(permission.displayText(), out);
}

namespace organisation {
namespace {

template<class Set>
Set grantedBut(const QList<PermissionState Set::*>& denied)
{
    // Starting from everything granted makes the result depend on the list alone: an empty list
    // denies nothing.
    Set permissions = Set::allGranted();
    for (const auto permission : denied)
        permissions.*permission = PermissionState::Denied;
    return permissions;
}

void createUsers(Engine* engine)
{
    // The loop variable is a copy, so the flag and the status can be set before the user is
    // stored.
    for (User user : {makeUser(Stranger, "stranger"), makeUser(Member, "member"),
                      makeUser(Moderator, "moderator"), makeUser(Administrator, "administrator"),
                      makeUser(Suspended, "suspended"), makeUser(Colleague, "colleague")}) {
        user.m_isAdmin = user.m_userId == Administrator || user.m_userId == Suspended;
        user.m_status = user.m_userId == Suspended ? UserStatus::Suspended : UserStatus::Active;
        EXPECT_TRUE(engine->userEngine()->createUser(user));
    }
}

// Without a moderator the default `Unknown`, 999, equals none of the user ids passed here, so
// every membership is a plain one. The Chat is made this way. For the Lobby, 103 matches the
// Moderator alone.
void createRoom(Engine* engine, const Room& room, const QList<qint64>& userIds, qint64 moderatorId = Unknown)
{
    UserToRoomRelationSet memberships;
    for (const qint64 userId : userIds) {
        UserToRoomRelation membership = makeMembership(userId, room.m_roomId);
        membership.m_properties.m_isModerator = userId == moderatorId;
        memberships.insert(membership);
    }
    EXPECT_TRUE(engine->roomEngine()->createRoom(room, memberships));
}

void createMessages(Engine* engine)
{
    const TextMessage note = makeMessage(Note, Member, Lobby);
    const TextMessage reply = makeMessage(Reply, Member, Lobby, "Indeed", Note);
    const TextMessage boardNote = makeMessage(BoardNote, Colleague, Board);
    TextMessage issue = makeMessage(Issue, Colleague, Lobby);
    issue.m_textMessageType = TextMessageType::Issue;

    // The note comes before the reply that refers to it, and the attachments follow once all their
    // messages are stored.
    for (const TextMessage& message : {note, reply, issue, boardNote})
        EXPECT_TRUE(engine->textMessageEngine()->createTextMessage(message));
    for (const Attachment& file : {makeAttachment(NoteFile, note), makeAttachment(ReplyFile, reply),
                                   makeAttachment(BoardFile, boardNote)})
        EXPECT_TRUE(engine->attachmentEngine()->createAttachment(file, /*isNewlyCreated=*/false));
}

} // namespace

Organisation::Organisation(Engine* engine) : m_engine(engine)
{
    createUsers(engine);
    createRoom(engine, makeRoom(Lobby), {Member, Moderator, Administrator, Suspended, Colleague}, Moderator);
    createRoom(engine, makeRoom(Chat, RoomType::Private), {Member, Colleague});
    createRoom(engine, makeRoom(Board), {Colleague}, Colleague);
    createMessages(engine);
}

void Organisation::changeUser(qint64 userId, const std::function<void(User&)>& change)
{
    User user = m_engine->userEngine()->findUserByUserId(userId);
    change(user);
    EXPECT_TRUE(m_engine->userEngine()->updateUser(user));
}

void Organisation::changeRoom(qint64 roomId, const std::function<void(RoomProperties&)>& change)
{
    // The caller's function gets only the properties, so it cannot change the id under which the
    // room is written back.
    Room room = m_engine->roomEngine()->findRoomByRoomId(roomId);
    change(room.m_properties);
    EXPECT_TRUE(m_engine->roomEngine()->updateRoom(room));
}

void Organisation::changeMembership(qint64 userId, qint64 roomId,
                                    const std::function<void(UserToRoomRelationProperties&)>& change)
{
    UserToRoomRelationEngine* memberships = m_engine->userToRoomRelationEngine();
    UserToRoomRelation membership = memberships->findUserToRoomRelationByUserIdAndRoomId(userId, roomId);
    change(membership.m_properties);
    EXPECT_TRUE(memberships->updateUserToRoomRelation(membership));
}

void Organisation::changeMessage(qint64 textMessageId, const std::function<void(TextMessage&)>& change)
{
    TextMessage message = m_engine->textMessageEngine()->findTextMessageByTextMessageId(textMessageId);
    change(message);
    EXPECT_TRUE(m_engine->textMessageEngine()->updateTextMessage(message));
}

// Each call builds both sets anew and replaces what an earlier one had set. Denying one permission
// and then, in a second call, another leaves only the second denied.
void Organisation::denyOnly(const QList<PermissionState RoomPermissions::*>& permissions)
{
    m_engine->serverPropertyEngine()->setBasicPublicRoomPermissions(grantedBut(permissions));
    m_engine->serverPropertyEngine()->setBasicPrivateRoomPermissions(grantedBut(permissions));
}

// This overload sets the global permissions only; the list's member type decides which of the two
// is called.
void Organisation::denyOnly(const QList<PermissionState GlobalPermissions::*>& permissions)
{
    m_engine->serverPropertyEngine()->setBasicGlobalPermissions(grantedBut(permissions));
}

} // namespace organisation
