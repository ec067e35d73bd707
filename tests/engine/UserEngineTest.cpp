/*
 * Drives the engine's users through creation, update, lookup and deletion, and checks the answers,
 * the stored rows and the recorded events. The fixture starts with ann, bob and cat as users 1 to
 * 3, and with ann and bob in room 1. New ids follow in sequence, so the order of the add calls
 * decides the numbers in the expectations.
 */
#include "EngineFixture.h"
#include "engine/users/TarnelUserNameInputValidator.h"
#include "engine/users/UserPictureEngine.h"
#include "engine/users/UserSessionSnapshotEngine.h"
#include "support/Wait.h"

namespace {

using UserEngineTest = EngineFixture;

// Changes a copy, so the fixture's user stays as it was and two calls for bob both start from his
// original state.
User withStatus(User user, UserStatus status)
{
    user.m_status = status;
    return user;
}

User withAddresses(User user, const QStringList& addresses)
{
    user.m_properties.m_emailAddresses = addresses;
    return user;
}

UserSessionSnapshot session(const char* sessionId, qint64 userId)
{
    return UserSessionSnapshot::of(QByteArray(sessionId), userId, UserSessionSnapshotProperties(), 5);
}

} // namespace

TEST_F(UserEngineTest, announcesAnUpdateWithBothStates)
{
    const User renamed = makeUser(1, "Bob");

    EXPECT_TRUE(engine.users()->updateUser(renamed));

    EXPECT_EQ(events.take(), QStringList{"UserUpdated 1"});
    EXPECT_EQ(events.last<UserUpdatedEngineEvent>().user(), renamed);
    EXPECT_EQ(events.last<UserUpdatedEngineEvent>().oldUser(), ann);
    EXPECT_EQ(engine.users()->findUserByUserName("Bob"), renamed);
    EXPECT_EQ(engine.users()->usersByRoomId(1), (UserSet{renamed, bob}));
    EXPECT_EQ(engine.users()->usersByUserIds({3, 9}), UserSet{cat});
}

TEST_F(UserEngineTest, refusesTakenIdsAndNamesAndUnknownUsers)
{
    UserEngine* users = engine.users();
    // Each creation breaks one rule alone: id 1 is taken while "dan" is free, then id 9 is free
    // while "cat" belongs to user 3. The message thus shows which check refused it.
    expectRefused([&] { return users->createUser(makeUser(1, "dan")); },
                  "User already exists with userId= 1");
    expectRefused([&] { return users->createUser(makeUser(9, "cat")); },
                  "User name is already taken by userId= 3");
    expectRefused([&] { return users->updateUser(makeUser(2, "cat")); },
                  "User name is already taken by userId= 3");
    expectRefused([&] { return users->updateUser(makeUser(9, "dan")); }, "User not found by userId=9.");
    expectRefused([&] { return users->deleteUserByUserId(-1); }, "User not found by userId=-1.");
}

TEST_F(UserEngineTest, aDeletionTakesAllThatIsHisAndNothingElse)
{
    const TextMessage annsMessage = engine.addMessage(ann, room);
    engine.addAttachment(annsMessage);
    engine->userSessionSnapshotEngine()->setUserSessionSnapshot(session("ann's", 1));
    engine.addAdmin("root");
    const QStringList rowsWithoutDan = storedRows();

    const User dan = engine.addUser("dan");
    engine.addMember(dan, room);
    // Dan's reply in room 1 brings attachment 2, and cat's message in private room 2 brings
    // attachment 3. The first goes with its author, the second with the room, although cat wrote
    // there.
    addTransferTasks(engine.addAttachment(engine.addReply(dan, annsMessage)));
    engine.addAttachment(engine.addMessage(cat, engine.addPrivateRoom(dan, cat)));
    engine->userPictureEngine()->createOrUpdateUserPicture(5, "picture", {});
    engine->userSessionSnapshotEngine()->setUserSessionSnapshot(session("dan's", 5));
    // Drops the events of the setup, which would otherwise stand before those of the deletion.
    events.take();

    EXPECT_TRUE(engine.users()->deleteUserByUserId(5));

    // The order counts: the transfer tasks go first, then private room 2 with its picture and both
    // memberships, then dan's membership in room 1. UserDeleted comes last.
    EXPECT_EQ(events.take(), (QStringList{
                                 "AttachmentUploadTaskDeleted 2",
                                 "AttachmentDownloadTaskDeleted 2",
                                 "RoomPictureDeleted 2",
                                 "UserToRoomRelationDeleted 3 2",
                                 "UserToRoomRelationDeleted 5 2",
                                 "RoomDeleted 2",
                                 "UserToRoomRelationDeleted 5 1",
                                 "UserPictureDeleted 5",
                                 "UserDeleted 5",
                             }));
    EXPECT_EQ(events.last<RoomDeletedEngineEvent>().deletedAttachmentIds(), Ids{3});
    EXPECT_EQ(events.last<UserDeletedEngineEvent>().deletedAttachmentIds(), Ids{2});
    // Users 1 and 2 share room 1 with dan, 3 shares the private room, 4 is the administrator and 5
    // is dan himself.
    EXPECT_EQ(events.last<UserDeletedEngineEvent>().usersToNotify(), (Ids{1, 2, 3, 4, 5}));
    EXPECT_EQ(storedRows(), rowsWithoutDan);
    EXPECT_EQ(log.take(QtWarningMsg), QStringList());
}

TEST_F(UserEngineTest, aDeletionIsToldToThoseWhoReadHimInARoomThatHeHasLeft)
{
    const User dan = engine.addUser("dan");
    engine.addMember(dan, room);
    engine.addMessage(dan, room);
    engine.memberships()->deleteUserToRoomRelationByUserIdAndRoomId(4, 1);

    engine.users()->deleteUserByUserId(4);

    // Dan, here user 4, has left room 1 and is not in the set himself. His message stayed behind,
    // so the room's members 1 and 2 still have to be told.
    EXPECT_EQ(events.last<UserDeletedEngineEvent>().usersToNotify(), (Ids{1, 2}));
}

TEST_F(UserEngineTest, theStatusDeletionInProgressDeletesLaterUnlessItIsTakenBack)
{
    // The status only requests a deletion. Bob's request is withdrawn by his next status, while
    // cat's second one must neither cancel the first nor delete at once.
    engine.users()->updateUser(withStatus(bob, UserStatus::DeletionInProgress));
    engine.users()->updateUser(withStatus(bob, UserStatus::Suspended));
    engine.users()->updateUser(withStatus(cat, UserStatus::DeletionInProgress));
    engine.users()->updateUser(withStatus(cat, UserStatus::DeletionInProgress));
    EXPECT_EQ(engine.users()->allUsers().userIds(), (Ids{1, 2, 3}));

    ASSERT_TRUE(waitUntil([&] { return engine.users()->findUserByUserId(3).isNull(); }));
    EXPECT_EQ(engine.users()->allUsers().userIds(), (Ids{1, 2}));
}

TEST_F(UserEngineTest, findsTheOldestUserWhoseFirstAddressMatches)
{
    const auto idByAddress = [&](const char* address) {
        return engine.users()->findUserByEmailAddress(address).m_userId;
    };
    engine.users()->updateUser(withAddresses(cat, {"team@example.org"}));
    EXPECT_EQ(idByAddress(" TEAM@example.org\t"), 3);

    // Bob matches now too and wins because 2 is lower than 3, although cat got the address first.
    // His second address finds nobody, which shows as id 0.
    engine.users()->updateUser(withAddresses(bob, {" Team@Example.org", "bob@example.org"}));
    EXPECT_EQ(idByAddress("team@example.org"), 2);
    EXPECT_EQ(idByAddress("bob@example.org"), 0);

    engine.users()->deleteUserByUserId(2);
    EXPECT_EQ(idByAddress("team@example.org"), 3);
}

TEST_F(UserEngineTest, administratorsAndRoomMatesAreToBeNotified)
{
    engine.addAdmin("root", UserStatus::Suspended);

    // A suspended administrator still counts. Cat is in no room, so not even she belongs to her
    // own set below.
    EXPECT_EQ(engine.users()->usersToNotifyAboutUserEvent(1), (Ids{1, 2, 4}));
    EXPECT_EQ(engine.users()->usersToNotifyAboutUserEvent(3), Ids{4});
}

TEST_F(UserEngineTest, theValidatorRefusesExactlyTheNamesThatAreTaken)
{
    const TarnelUserNameInputValidator validator(engine.get());

    EXPECT_EQ(validator.validate("ann"),
              InputValidationResult(false, "ann", "The \"ann\" username is already taken", "#ff0000"));
    // Case distinguishes names, so "Ann" is free while "ann" is taken.
    EXPECT_TRUE(validator.validate("Ann").m_isValid);
    EXPECT_EQ(validator.validate("a n"), UserNameInputValidator().validate("a n"));
}

TEST_F(UserEngineTest, savesOnlyTheSessionsOfStoredUsers)
{
    UserSessionSnapshotEngine* sessions = engine->userSessionSnapshotEngine();
    sessions->setUserSessionSnapshot(session("old", 1));
    // The sync replaces the whole store: "old" is not in the list and goes, and "b" is not saved
    // because there is no user 9.
    sessions->syncUserSessionSnapshots(
        {session("a", 1), session("b", 9), session("c", 1), session("d", 1), session("e", 1)});
    sessions->setUserSessionSnapshot(session("c", 2));
    // A snapshot for an unknown user also removes the one kept under its session id, so "d" of
    // user 1 is gone afterwards.
    sessions->setUserSessionSnapshot(session("d", 9));
    sessions->deleteUserSessionSnapshotByUserSessionId("e");

    EXPECT_THAT(sessions->allUserSessionSnapshots(),
                testing::UnorderedElementsAre(session("a", 1), session("c", 2)));
    EXPECT_EQ(events.take(), QStringList());
}
