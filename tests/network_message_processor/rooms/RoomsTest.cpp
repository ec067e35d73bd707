/*
 * Creates, clones, changes, deletes and clears rooms, and checks what is stored and who is told of
 * it. Short work is done before the answer, while deleting many messages runs in steps between
 * which other clients are served. Such work must survive a restart and a full disk, and the room
 * or user it belongs to goes last, after the messages. The tests on long histories therefore wait
 * for a state in between before they interfere, and then for the end.
 */
#include "../ConversationFixture.h"
#include "common/DataLayerException.h"
#include "support/storage/FullDisk.h"

#include "client_server_protocol/messages/Pings.h"
#include "support/storage/Entities.h"

namespace {

using Rooms = ConversationFixture;

TEST_F(Rooms, twoUsersHaveOnePrivateRoom)
{
    const qint64 id = bobs.ask<CreatePrivateRoomRequest>(eve.m_userId).createdRoomId();

    EXPECT_EQ(rooms()->findRoomByRoomId(id).m_roomType, RoomType::Private);
    EXPECT_EQ(memberships()->userIdsByRoomId(id).toList(), (Ids{bob.m_userId, eve.m_userId}));
    EXPECT_EQ(whoHeard<DataSyncRequiredEvent>(), (QStringList{"bob", "eve"}));
    // The room belongs to both, so Eve cannot open a second one from her side.
    EXPECT_EQ(outcome(eves, make<CreatePrivateRoomRequest>(bob.m_userId)), "Permission denied.");
}

TEST_F(Rooms, aPrivateRoomWithNobodyHasTheIdZero)
{
    const auto response = bobs.ask<CreatePrivateRoomRequest>(NoSuchId);

    // No such user is not treated as an error, so the client has to look at the id to learn that
    // no room was made.
    EXPECT_FALSE(response.error().hasError());
    EXPECT_EQ(response.createdRoomId(), 0);
    EXPECT_EQ(rooms()->allRooms().size(), 1);
}

TEST_F(Rooms, behindTheGateAnArchivedPrivateRoomIsRevived)
{
    const qint64 id = addPrivateRoom(bob, eve).m_roomId;
    const auto again = make<CreatePrivateRoomRequest>(eve.m_userId);
    // The usual way ends with a denial of permission before this check is reached. Behind the gate
    // the request is refused for its own reason, that Bob's membership is still in use.
    EXPECT_EQ(outcomeBehindGate(bob, again), "UserToRoomRelationState::Abandoned expected");

    bobs.ask<SetRoomNotificationsMutedRequest>(id, true);
    bobs.ask<SetRoomArchivedRequest>(id, true);
    EXPECT_EQ(outcomeBehindGate(bob, again), "");
    // Reviving resets the flags as a whole. The room is out of the archive and no longer muted
    // either.
    EXPECT_EQ(membershipOf(bob, id), UserToRoomRelationProperties());
}

TEST_F(Rooms, aPublicRoomBeginsWithItsCreatorAsModerator)
{
    const qint64 before = now();
    // Creating trims the name, so " \tKitchen " is stored as "Kitchen". Cloning and renaming keep
    // the blanks they are given.
    const qint64 id = anns.ask<CreatePublicRoomRequest>(" \tKitchen ").createdRoomId();

    const Room room = rooms()->findRoomByRoomId(id);
    const qint64 created = room.m_createdUtcMillis;
    EXPECT_GE(created, before);
    // A new room counts as last modified at its creation, so both times are the same.
    EXPECT_EQ(room, Room::of(id, RoomType::Public, "Kitchen", RoomProperties(), created, created));
    EXPECT_EQ(memberships()->userIdsByRoomId(id).toList(), Ids{ann.m_userId});
    EXPECT_TRUE(membershipOf(ann, id).m_isModerator);
    EXPECT_EQ(whoHeard<DataSyncRequiredEvent>(), (QStringList{"ann", "annsPhone"}));
}

TEST_F(Rooms, aNameMustBeThereAndMustLeaveTheRoomFitToBeSent)
{
    const auto blank = anns.ask<CreatePublicRoomRequest>("  ");
    EXPECT_EQ(blank.error().errorText(), "Room name is empty.");
    // A refusal gives -1, which differs from the 0 of a private room with nobody.
    EXPECT_EQ(blank.createdRoomId(), -1);

    // This is one character more than the longest name allowed.
    const QString huge(10'001, 'x');
    EXPECT_EQ(outcome(anns, make<CreatePublicRoomRequest>(huge)), "Room name is too long.");
    EXPECT_EQ(outcome(anns, make<ClonePublicRoomRequest>(roomId, huge)), "Room name is too long.");
    EXPECT_EQ(outcome(anns, make<RenamePublicRoomRequest>(roomId, huge)), "Room name is too long.");
    EXPECT_EQ(whoHeard<DataSyncRequiredEvent>(), QStringList());
}

// A frame could not hold it, and the room's members would wait for their rooms for ever.
TEST_F(Rooms, aNameFromBeforeTheLimitIsServedCutToIt)
{
    runPendingEvents(); // commits
    // Each zero byte becomes two hexadecimal digits, so the name is 10,000,000 times the character
    // 0. Writing it past the server avoids the limit, and the restart makes the server read it.
    database().query("UPDATE ROOM SET ROOM_NAME = hex(zeroblob(5000000))");
    restart();
    const RoomSet found = logIn(bob).ask<RoomsByRoomIdsRequest>(FlatSet<qint64>{roomId}).rooms();
    ASSERT_EQ(found.size(), 1);
    EXPECT_EQ(found.first().m_roomName, QString(10'000, '0'));
}

TEST_F(Rooms, aCloneHasTheMembersButNeitherSettingsNorMessages)
{
    store(roomId);
    anns.ask<SetCanUsersSelfAddToRoomRequest>(roomId, true);
    anns.ask<SetRoomPinnedRequest>(roomId, true);

    // Bob is a plain member, yet he may clone the room and moderates the copy. His role in the
    // first room stays as it was.
    const qint64 id = bobs.ask<ClonePublicRoomRequest>(roomId, " Copy ").createdRoomId();

    EXPECT_EQ(rooms()->findRoomByRoomId(id).m_roomName, " Copy ");
    EXPECT_EQ(rooms()->findRoomByRoomId(id).m_properties, RoomProperties());
    // Ann's membership is copied with its flags, so she is a moderator in the clone and has it
    // pinned too.
    EXPECT_EQ(membershipOf(ann, id), membershipOf(ann, roomId));
    EXPECT_TRUE(membershipOf(bob, id).m_isModerator);
    EXPECT_FALSE(membershipOf(bob, roomId).m_isModerator);
    EXPECT_TRUE(messages()->textMessageIdToLastModifiedMap(id).isEmpty());
}

TEST_F(Rooms, eachSettingChangesOneThingAndTheMembersAreTold)
{
    // Carried from one request to the next, so each comparison also shows that the earlier
    // settings have stayed.
    Room expected = storedRoom();
    const auto expectStored = [&](const Request& request) {
        SCOPED_TRACE(qPrintable(request.type().name()));
        const qint64 before = now();
        EXPECT_EQ(outcome(anns, request), "");
        // The exact time cannot be foreseen. It is taken over from the stored room and checked
        // against the time before the request, so that the rooms can then be compared as a whole.
        expected.m_lastModifiedUtcMillis = storedRoom().m_lastModifiedUtcMillis;
        EXPECT_GE(expected.m_lastModifiedUtcMillis, before);
        EXPECT_EQ(storedRoom(), expected);
        EXPECT_EQ(whoHeard<DataSyncRequiredEvent>(), theMembers);
    };

    expected.m_roomName = " Hall ";
    expectStored(make<RenamePublicRoomRequest>(roomId, " Hall "));
    // Renaming to the same name still counts as a change, with a new time and a notice to the
    // members. A flag that is already set so is treated differently.
    expectStored(make<RenamePublicRoomRequest>(roomId, " Hall "));
    expected.m_properties.m_autoAddNewUsersToThisRoom = true;
    expectStored(make<SetAutoAddNewUsersToRoomRequest>(roomId, true));
    expected.m_properties.m_canUserSelfAddToThisRoom = true;
    expectStored(make<SetCanUsersSelfAddToRoomRequest>(roomId, true));
    expected.m_properties.m_canUserSelfRemoveFromThisRoom = false;
    expectStored(make<SetCanUsersSelfRemoveFromRoomRequest>(roomId, false));
    expected.m_properties.m_specificRoomPermissions.m_canSendNudge = PermissionState::Denied;
    expectStored(
        make<SetSpecificRoomPermissionsRequest>(roomId, expected.m_properties.m_specificRoomPermissions));
}

TEST_F(Rooms, aFlagSetToWhatItIsChangesNothing)
{
    const Room before = storedRoom();

    // False is the default here. The stored room is compared with its time of modification, so
    // even that must not move.
    EXPECT_EQ(outcome(anns, make<SetAutoAddNewUsersToRoomRequest>(roomId, false)), "");

    EXPECT_EQ(storedRoom(), before);
    EXPECT_EQ(whoHeard<DataSyncRequiredEvent>(), QStringList());
}

TEST_F(Rooms, aDeletedRoomTakesItsMessagesAndMembershipsWithIt)
{
    const qint64 messageId = store(roomId);

    EXPECT_EQ(outcome(anns, make<DeleteRoomRequest>(roomId)), "");

    EXPECT_TRUE(storedRoom().isNull());
    EXPECT_TRUE(stored(messageId).isNull());
    EXPECT_TRUE(memberships()->userIdsByRoomId(roomId).isEmpty());
    EXPECT_EQ(whoHeard<DataSyncRequiredEvent>(), theMembers);
    EXPECT_TRUE(m_log.contains(QString("Room Deleted, room ID: '%1', user 'ann'").arg(roomId)));
}

// What others would have to wait for a second for is done in steps.
class LongHistory : public Rooms
{
protected:
    static constexpr qint64 Count = 3000;

    // Fills the room anew for each test, since the steps can be seen only with more messages than
    // one step removes.
    LongHistory() { restartWithEmptyMessages(Count); }

    qint64 countLeft() const { return messages()->textMessageCount(); }

    // Whether others have their turn when the work has begun and is not done.
    [[nodiscard]] bool waitUntilHalfDone()
    {
        // The order matters: the first removal is awaited, then something must still be left. If a
        // single step removed everything, this would be false.
        return waitUntil([&] { return countLeft() < Count; }) && countLeft() > 0;
    }
};

TEST_F(LongHistory, othersAreServedWhileARoomIsDeletedButNotItsDeleter)
{
    TestClient& client = logIn(ann);
    // Both frames go out in one piece, so the ping is already there while the room is being
    // deleted. Its answer comes after the deletion, because requests of one connection keep their
    // order.
    client.sendRaw(TestClient::frameOf(DeleteRoomRequest(1, roomId))
                   + TestClient::frameOf(TcpPingRequest(2, 0, 0)));
    ASSERT_TRUE(waitUntilHalfDone());
    // The room goes after its messages. If it went first, an interruption would leave messages
    // without a room.
    EXPECT_FALSE(storedRoom().isNull());

    client.waitFor<TcpPingResponse>();
    EXPECT_TRUE(storedRoom().isNull());
    EXPECT_EQ(countLeft(), 0);
}

TEST_F(LongHistory, othersAreServedWhileAUserIsDeletedWhichARestartOnlyInterrupts)
{
    User leaving = engine()->userEngine()->findUserByUserId(ann.m_userId);
    // Storing this status is all it takes to start the deletion. It also stays in the database, so
    // after a restart the server knows what it has to finish.
    leaving.m_status = UserStatus::DeletionInProgress;
    ASSERT_TRUE(engine()->userEngine()->updateUser(leaving));
    ASSERT_TRUE(waitUntilHalfDone());
    EXPECT_FALSE(engine()->userEngine()->findUserByUserId(ann.m_userId).isNull());

    restart();
    EXPECT_TRUE(waitUntil([&] { return engine()->userEngine()->findUserByUserId(ann.m_userId).isNull(); }));
    EXPECT_EQ(countLeft(), 0);
}

TEST_F(LongHistory, goesWithItsRoomWhenAFullDiskHasSpaceAgain)
{
    // Of 12,000 messages more than 6,000 are gone before the disk fills up, so plenty remains for
    // the step that fails.
    restartWithEmptyMessages(4 * Count);
    TestClient& client = logIn(ann);
    client.send(DeleteRoomRequest(1, roomId));
    ASSERT_TRUE(waitUntil([&] { return countLeft() < 2 * Count; })); // more than one step is on the disk
    try {
        // The disk is full as long as this object lives. It has to be gone before the answer is
        // awaited, since the deletion can end only with space to write.
        const FullDisk fullDisk; // for no longer, since it may fail even reads
        EXPECT_TRUE(waitUntil([&] { return m_log.contains("disk is full"); }));
    } catch (const DataLayerException&) {
    }
    EXPECT_FALSE(client.waitFor<DeleteRoomResponse>().error().hasError());
    EXPECT_TRUE(waitUntil([&] { return storedRoom().isNull(); }));
    EXPECT_EQ(countLeft(), 0);
}

TEST_F(LongHistory, isClearedEvenIfTheServerIsRestartedMeanwhile)
{
    // The answer comes before the clearing, so the restart may hit before the first step. The
    // second restart interrupts the work in its middle, and the order to clear must outlive both.
    logIn(ann).ask<ClearChatHistoryRequest>(roomId, TimeRange(0, Count));
    restart();
    ASSERT_TRUE(waitUntilHalfDone());
    restart();

    EXPECT_TRUE(waitUntil([&] { return countLeft() == 1; })) << "the last was created at the end of the span";
    EXPECT_FALSE(storedRoom().isNull());
}

TEST_F(LongHistory, isClearedWithTheRepliesThatComeMeanwhile)
{
    logIn(ann).ask<ClearChatHistoryRequest>(roomId, TimeRange(0, Count));
    ASSERT_TRUE(waitUntilHalfDone());
    const qint64 parentId = messages()->textMessageIdToLastModifiedMap(roomId).keys().first();
    // The reply lies after the span but belongs to a message within it. It must go with its parent
    // although it was not there when the clearing began, which leaves one message and not two.
    ASSERT_TRUE(
        messages()->createTextMessage(makeMessage(Count + 1, ann.m_userId, roomId, "Late", parentId)));

    EXPECT_TRUE(waitUntil([&] { return countLeft() == 1; })) << "the last was created at the end of the span";
}

TEST_F(Rooms, historyIsClearedAfterTheAnswerBySpanOrByAge)
{
    const Ids old = storeMany(3, roomId);
    const qint64 lateReply = bobs.ask(posting(roomId, "Late", old[1])).createdTextMessageId();
    const qint64 fresh = bobs.ask(posting(roomId, "Fresh")).createdTextMessageId();
    const auto left = [&] { return messages()->textMessageIdToLastModifiedMap(roomId).keys(); };

    // The span includes its start and excludes its end, so the second message is in it and the
    // third is not.
    const TimeRange second(old[1] * 1000, old[2] * 1000);
    EXPECT_EQ(outcomeBehindGate(ann, make<ClearChatHistoryRequest>(roomId, second)), "");
    // The answer does not wait for the clearing. The event that follows tells the members that it
    // is done, so the test waits for it before counting.
    EXPECT_FALSE(stored(lateReply).isNull());
    bobs.waitFor<DataSyncRequiredEvent>();
    EXPECT_EQ(left(), (Ids{old[0], old[2], fresh}));

    // With an age instead of a span, the old messages go and the one just posted stays.
    EXPECT_EQ(outcome(anns, make<ClearChatHistoryRequest>(roomId, qint64(3'600'000))), "");
    bobs.waitFor<DataSyncRequiredEvent>();
    EXPECT_EQ(left(), Ids{fresh});

    // Subtracting this value from the present time would overflow. It must still be taken as an
    // age that covers everything, the fresh message included.
    anns.ask<ClearChatHistoryRequest>(roomId, std::numeric_limits<qint64>::min());
    bobs.waitFor<DataSyncRequiredEvent>();
    EXPECT_EQ(left(), Ids());
    EXPECT_TRUE(eves.takeAll<DataSyncRequiredEvent>().isEmpty());
}

TEST_F(Rooms, clearingNeedsEitherAnAgeOrASpan)
{
    const auto spanOf = [&](qint64 age, const TimeRange& span) {
        return make<ClearChatHistoryRequest>(roomId, age, span)
            .toLocalTimeTopLevelTextMessageCreatedTimeRange();
    };
    // Empties the log, so that the list at the end holds just the two complaints.
    m_log.take();

    // An age of -1 and a null span both stand for not given. With neither, or with both as in the
    // next line, the range is null, so no messages are chosen by a guess.
    EXPECT_TRUE(spanOf(-1, TimeRange()).m_isNull);
    EXPECT_TRUE(spanOf(5, TimeRange(1, 2)).m_isNull);
    EXPECT_EQ(m_log.take(QtCriticalMsg),
              (QStringList{"No source of truth", "Two different sources of truth"}));
}

} // namespace
