#include "EngineFixture.h"
#include "engine/rooms/RoomPictureEngine.h"

using RoomEngineTest = EngineFixture;

TEST_F(RoomEngineTest, oneEventAnnouncesARoomWithItsMembers)
{
    UserToRoomRelation moderator = makeMembership(3, 2);
    moderator.m_properties.m_isModerator = true;

    EXPECT_TRUE(engine.rooms()->createRoom(makeRoom(2), {makeMembership(1, 2), moderator}));

    EXPECT_EQ(events.take(), QStringList{"RoomCreated 2"});
    EXPECT_EQ(engine.rooms()->roomsByUserId(1), (RoomSet{room, makeRoom(2)}));
    EXPECT_EQ(engine.rooms()->roomsByRoomIds({2, 9}), RoomSet{makeRoom(2)});
    EXPECT_EQ(engine.memberships()->moderatorUserIdsByRoomId(2), Ids{3});
    EXPECT_TRUE(engine.rooms()->isUserInRoom(3, 2));
    EXPECT_FALSE(engine.rooms()->isUserInRoom(3, 1));
}

TEST_F(RoomEngineTest, refusesBeforeItWrites)
{
    RoomEngine* rooms = engine.rooms();
    const UserToRoomRelation member = makeMembership(1, 7);
    engine.addPrivateRoom(ann, bob);

    expectRefused([&] { return rooms->createRoom({}, {member}); }, "Wrong room argument: QString Room[Null]");
    expectRefused([&] { return rooms->createRoom(makeRoom(7), {}); },
                  "Wrong userToRoomRelations argument: is empty");
    expectRefused([&] { return rooms->createRoom(room, {member}); }, "Room already exists with roomId= 1");
    expectRefused(
        [&] {
            return rooms->createRoom(makeRoom(7), {member, makeMembership(9, 7)});
        },
        "Wrong UserToRoomRelation: user not found by userId: 9");
    expectRefused(
        [&] {
            return rooms->createRoom(makeRoom(7), {member, makeMembership(3, 1)});
        },
        "Wrong UserToRoomRelation: userToRoomRelation.roomId() != room.roomId()");
    expectRefused([&] { return rooms->createPrivateRoom(1, 9); }, "User not found by user-id=9");
    expectRefused([&] { return rooms->createPrivateRoom(9, 1); },
                  "Wrong UserToRoomRelation: user not found by userId: 9");
    expectRefused([&] { return rooms->createPrivateRoom(2, 1); }, "Private room already exists");
    expectRefused([&] { return rooms->updateRoom(makeRoom(9)); }, "Room not found by roomId=9.");
    expectRefused([&] { return rooms->deleteRoomByRoomId(9); }, "Room not found by roomId=9.");
    expectRefused([&] { return rooms->clearChatHistory(9, {0, 1}); }, "Room not found by roomId=9.");
}

TEST_F(RoomEngineTest, findsThePrivateRoomOfTwoUsersAmongTheirOthers)
{
    EXPECT_TRUE(engine.rooms()->findPrivateRoomByUserIds(1, 2).isNull());
    engine.addPrivateRoom(ann, cat);
    const Room theirs = engine.addPrivateRoom(ann, bob);
    const Room annAlone = engine.addPrivateRoom(ann, ann);

    EXPECT_EQ(engine.rooms()->findPrivateRoomByUserIds(2, 1), theirs);
    EXPECT_TRUE(engine.rooms()->findPrivateRoomByUserIds(1, 1).isNull());
    EXPECT_EQ(engine.memberships()->userIdsByRoomId(annAlone.m_roomId), Ids{1});
    EXPECT_EQ(engine.rooms()->roomIdsByUserIdAndRoomType(1, RoomType::Private), (Ids{2, 3, 4}));
}

TEST_F(RoomEngineTest, aDeletionTakesAllThatIsInTheRoomAndNothingElse)
{
    addTransferTasks(engine.addAttachment(engine.addMessage(ann, room)));
    const QStringList rowsWithoutIt = storedRows();

    const TextMessage message = engine.addMessage(bob, engine.addRoom({bob, cat}));
    addTransferTasks(engine.addAttachment(message));
    engine.addAttachment(engine.addReply(cat, message));
    engine->roomPictureEngine()->createOrUpdateRoomPicture(2, "picture", {});
    events.take();

    EXPECT_TRUE(engine.rooms()->deleteRoomByRoomId(2));

    EXPECT_EQ(events.take(), (QStringList{
                                 "RoomPictureDeleted 2",
                                 "AttachmentUploadTaskDeleted 2",
                                 "AttachmentDownloadTaskDeleted 2",
                                 "UserToRoomRelationDeleted 2 2",
                                 "UserToRoomRelationDeleted 3 2",
                                 "RoomDeleted 2",
                             }));
    EXPECT_EQ(events.last<UserToRoomRelationDeletedEngineEvent>().usersToNotify(), (Ids{2, 3}));
    EXPECT_EQ(events.last<RoomDeletedEngineEvent>().usersToNotify(), (Ids{2, 3}));
    EXPECT_EQ(events.last<RoomDeletedEngineEvent>().deletedAttachmentIds(), (Ids{2, 3}));
    EXPECT_EQ(storedRows(), rowsWithoutIt);
}

TEST_F(RoomEngineTest, clearingASpanTakesRepliesWithTheirMessageWhateverTheirTime)
{
    const TextMessage before = engine.addMessage(ann, room); // created at 1000, the next at 2000 and so on
    const TextMessage within = engine.addMessage(ann, room);
    engine.addAttachment(engine.addReply(bob, before));
    engine.addMessage(ann, room);
    engine.addMessage(ann, room);
    addTransferTasks(engine.addAttachment(engine.addReply(bob, within)));
    events.take();

    engine.rooms()->clearChatHistory(1, {2001, 4000});
    engine.rooms()->clearChatHistory(1, {9000, 9999});
    EXPECT_EQ(events.take(), QStringList());

    engine.rooms()->clearChatHistory(1, {2000, 5000});

    EXPECT_EQ(events.take(), (QStringList{"AttachmentUploadTaskDeleted 2", "AttachmentDownloadTaskDeleted 2",
                                          "ChatHistoryCleared 1"}));
    EXPECT_EQ(events.last<ChatHistoryClearedEngineEvent>().deletedAttachmentIds(), Ids{2});
    EXPECT_EQ(events.last<ChatHistoryClearedEngineEvent>().usersToNotify(), (Ids{1, 2}));
    EXPECT_EQ(engine.query("SELECT TEXT_MESSAGE_ID FROM TEXT_MESSAGE ORDER BY 1"),
              (QStringList{"1", "3", "5"}));
    EXPECT_EQ(engine.query("SELECT ATTACHMENT_ID FROM ATTACHMENT"), QStringList{"1"});
}

TEST_F(RoomEngineTest, clearingTakesRepliesToRepliesAndThoseWhoseMessageIsGone)
{
    const TextMessage bobs = engine.addMessage(bob, room); // created at 1000, the next at 2000 and so on
    engine.addReply(ann, bobs);
    engine.addReply(ann, bobs);
    const TextMessage reply = engine.addReply(ann, engine.addMessage(ann, room));
    engine.addReply(ann, engine.addReply(ann, reply));
    const auto left = [&] { return engine.query("SELECT TEXT_MESSAGE_ID FROM TEXT_MESSAGE ORDER BY 1"); };
    ASSERT_TRUE(engine.users()->deleteUserByUserId(bob.m_userId));
    ASSERT_EQ(left(), (QStringList{"2", "3", "4", "5", "6", "7"}));

    engine.rooms()->clearChatHistory(1, {3000, 5000});
    EXPECT_EQ(left(), QStringList{"2"});
    engine.rooms()->clearChatHistory(1, {0, 9000});
    EXPECT_EQ(left(), QStringList());
}

TEST_F(RoomEngineTest, clearingAHistoryCannotReachIntoAnotherRoom)
{
    engine.addMessage(ann, room);
    TextMessage foreign = engine.addMessage(cat, engine.addRoom({cat}));
    engine.addMessage(ann, room);
    engine.messages()->discussionChartByRoomId(1);
    foreign.m_roomId = 1;
    engine.addReply(ann, foreign);

    engine.rooms()->clearChatHistory(1, {0, 9000});

    EXPECT_FALSE(engine.messages()->findTextMessageByTextMessageId(2).isNull());
    EXPECT_TRUE(engine.messages()->findTextMessageByTextMessageId(3).isNull());
}

TEST_F(RoomEngineTest, aMembershipIsCreatedOnceAndUpdatedWhole)
{
    UserToRoomRelationEngine* memberships = engine.memberships();
    UserToRoomRelation membership = engine.addModerator(cat, room);
    membership.m_properties = {};
    membership.m_properties.m_isPinned = true;

    EXPECT_TRUE(memberships->updateUserToRoomRelation(membership));

    EXPECT_EQ(events.take(), (QStringList{"UserToRoomRelationCreated 3 1", "UserToRoomRelationUpdated 3 1"}));
    EXPECT_EQ(memberships->findUserToRoomRelationByUserIdAndRoomId(3, 1), membership);
    expectRefused([&] { return memberships->createUserToRoomRelation(makeMembership(3, 1)); },
                  "UserToRoomRelation already exists");
    expectRefused([&] { return memberships->createUserToRoomRelation(makeMembership(3, 9)); },
                  "Room not found by roomId=9.");
    expectRefused([&] { return memberships->updateUserToRoomRelation(makeMembership(7, 9)); },
                  "UserToRoomRelation not found by userId=7 and roomId=9.");
    expectRefused([&] { return memberships->deleteUserToRoomRelationByUserIdAndRoomId(7, 9); },
                  "UserToRoomRelation not found by userId=7 and roomId=9.");
}

TEST_F(RoomEngineTest, whoLeavesIsReportedToAllWhoSharedARoomWithHim)
{
    engine.addRoom({ann, cat});
    engine.addRoom({ann});
    events.take();

    engine.memberships()->deleteUserToRoomRelationByUserIdAndRoomId(1, 1);
    EXPECT_EQ(events.take(), QStringList{"UserToRoomRelationDeleted 1 1"});
    EXPECT_EQ(events.last<UserToRoomRelationDeletedEngineEvent>().usersToNotify(), (Ids{1, 2, 3}));

    engine.memberships()->deleteUserToRoomRelationsByUserId(1);
    EXPECT_EQ(events.take(), (QStringList{"UserToRoomRelationDeleted 1 2", "UserToRoomRelationDeleted 1 3"}));
    EXPECT_EQ(events.last<UserToRoomRelationDeletedEngineEvent>().usersToNotify(), (Ids{1, 3}));
    EXPECT_EQ(engine.memberships()->userIdsByMutualRooms(1), Ids());
}
