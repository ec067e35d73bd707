/*
 * Changes who belongs to a public room and with which rights and flags, then checks the stored
 * membership, the refusals and the clients that are told. Ann moderates the room, Bob is a plain
 * member and Eve stands outside. Requests are often built once and sent again after a single
 * setting has changed, so that the differing outcomes come from that setting. Listing who heard an
 * event also marks off one step from the next, so the lists must be read in the order of the
 * changes.
 */
#include "../ConversationFixture.h"
#include "support/storage/Entities.h"

namespace {

using Memberships = ConversationFixture;

TEST_F(Memberships, aMemberHearsOfMessagesFromBeingAddedUntilBeingRemoved)
{
    EXPECT_EQ(outcome(anns, make<AddUserToPublicRoomRequest>(eve.m_userId, roomId)), "");
    // A new member starts with the default flags, so she is no moderator and has nothing pinned,
    // archived or muted.
    EXPECT_EQ(membershipOf(eve, roomId), UserToRoomRelationProperties());
    EXPECT_EQ(whoHeard<DataSyncRequiredEvent>(), everybody);
    bobs.ask(posting(roomId, "Welcome"));
    EXPECT_EQ(whoHeard<TextMessageCreatedEvent>(), everybody);

    EXPECT_EQ(outcome(anns, make<RemoveUserFromPublicRoomRequest>(eve.m_userId, roomId)), "");
    // Eve is told as well, although she is no longer a member, since her client has to drop the
    // room. The message that follows no longer reaches her.
    EXPECT_EQ(whoHeard<DataSyncRequiredEvent>(), everybody);
    bobs.ask(posting(roomId, "She has gone"));
    EXPECT_EQ(whoHeard<TextMessageCreatedEvent>(), theMembers);
}

TEST_F(Memberships, usersJoinAndLeaveByThemselvesWhereTheRoomAllowsIt)
{
    const auto join = make<AddUserToPublicRoomRequest>(eve.m_userId, roomId);
    const auto leave = make<RemoveUserFromPublicRoomRequest>(eve.m_userId, roomId);

    EXPECT_EQ(outcome(eves, join), "Permission denied.");
    anns.ask<SetCanUsersSelfAddToRoomRequest>(roomId, true);
    EXPECT_EQ(outcome(eves, join), "");

    // Leaving is allowed by default, unlike joining, so it has to be forbidden before the refusal
    // can be seen.
    anns.ask<SetCanUsersSelfRemoveFromRoomRequest>(roomId, false);
    EXPECT_EQ(outcome(eves, leave), "Permission denied.");
    anns.ask<SetCanUsersSelfRemoveFromRoomRequest>(roomId, true);
    EXPECT_EQ(outcome(eves, leave), "");
    EXPECT_FALSE(rooms()->isUserInRoom(eve.m_userId, roomId));
}

TEST_F(Memberships, aUserIsAddedToSeveralRoomsOrToNone)
{
    const qint64 secondId = anns.ask<CreatePublicRoomRequest>("Second").createdRoomId();
    const qint64 bobsOwnId = bobs.ask<CreatePublicRoomRequest>("Bob's").createdRoomId();
    const auto add = [&](const FlatSet<qint64>& roomIds) {
        return anns.ask<AddUserToPublicRoomsRequest>(eve.m_userId, roomIds);
    };

    // Ann may not add anybody to Bob's room. That one id refuses the whole request, and Eve does
    // not get into the two rooms that Ann moderates either.
    EXPECT_EQ(add({roomId, secondId, bobsOwnId}).error().errorText(), "Permission denied.");
    EXPECT_FALSE(add({}).error().hasError());
    EXPECT_TRUE(memberships()->roomIdsByUserId(eve.m_userId).isEmpty());

    // The ids come back in ascending order and not in the order in which they were written here.
    EXPECT_EQ(add({secondId, roomId}).userAddedToRoomIds(), (Ids{roomId, secondId}));
    EXPECT_EQ(memberships()->roomIdsByUserId(eve.m_userId).toList(), (Ids{roomId, secondId}));
}

TEST_F(Memberships, othersAreServedWhileAUserIsAddedToThousandsOfRooms)
{
    Ids ids;
    for (int i = 0; i < 20'000; ++i) { // more than any machine joins in one slice
        const Room room = makeRoom(rooms()->nextRoomId());
        // The rooms are put straight into the engine, so Ann's right to add others has to be given
        // with each of them.
        UserToRoomRelation moderator = makeMembership(ann.m_userId, room.m_roomId);
        moderator.m_properties.m_isModerator = true;
        ASSERT_TRUE(rooms()->createRoom(room, {moderator}));
        ids.append(room.m_roomId);
    }
    settle();
    const auto joinedCount = [&] { return memberships()->roomIdsByUserId(eve.m_userId).size(); };

    // Sending does not wait for the answer, which leaves the test free to look on while the work
    // is under way.
    anns.send(AddUserToPublicRoomsRequest(7, eve.m_userId, ids));
    // More than none and fewer than all means that the work was caught between two slices. Bob
    // must then get his turn before Ann has her answer.
    ASSERT_TRUE(waitUntil([&] { return joinedCount() > 0; }));
    EXPECT_LT(joinedCount(), ids.size());
    bobs.catchUp();

    EXPECT_EQ(anns.waitFor<AddUserToPublicRoomsResponse>().userAddedToRoomIds(), ids);
    EXPECT_EQ(joinedCount(), ids.size());
    EXPECT_EQ(whoHeard<DataSyncRequiredEvent>(), (QStringList{"ann", "annsPhone", "eve"}));
}

TEST_F(Memberships, moderationIsHandedOnButNeverGivenUp)
{
    const auto stepDown = make<SetPublicRoomModeratorRequest>(roomId, ann.m_userId, false);
    EXPECT_EQ(outcome(anns, stepDown), "Permission denied: Cannot disable the last moderator in this room.");
    EXPECT_EQ(outcome(anns, make<RemoveUserFromPublicRoomRequest>(ann.m_userId, roomId)),
              "Permission denied: Removing last Moderator from Public Room is forbidden.");

    // With Bob as a second moderator, the very request that was refused above succeeds.
    EXPECT_EQ(outcome(anns, make<SetPublicRoomModeratorRequest>(roomId, bob.m_userId, true)), "");
    EXPECT_EQ(outcome(anns, stepDown), "");

    EXPECT_EQ(memberships()->moderatorUserIdsByRoomId(roomId).toList(), Ids{bob.m_userId});
    EXPECT_EQ(whoHeard<DataSyncRequiredEvent>(), theMembers);
}

TEST_F(Memberships, archivedAndPinnedExcludeEachOtherAndAreEachMembersOwn)
{
    // Gives the flags after a request as letters, A for archived, P for pinned and M for muted, so
    // "AM" is archived and muted.
    const auto flagsAfter = [&](const Request& request) {
        EXPECT_EQ(outcome(bobs, request), "");
        const UserToRoomRelationProperties flags = membershipOf(bob, roomId);
        return QString(flags.m_isArchived ? "A" : "") + (flags.m_isPinned ? "P" : "")
               + (flags.m_isNotificationsMuted ? "M" : "");
    };
    const UserToRoomRelationProperties annsBefore = membershipOf(ann, roomId);

    EXPECT_EQ(flagsAfter(make<SetRoomArchivedRequest>(roomId, true)), "A");
    EXPECT_EQ(flagsAfter(make<SetRoomNotificationsMutedRequest>(roomId, true)), "AM");
    // Pinning takes the archived flag away and leaves the muted one, so "AM" becomes "PM".
    EXPECT_EQ(flagsAfter(make<SetRoomPinnedRequest>(roomId, true)), "PM");
    EXPECT_EQ(flagsAfter(make<SetRoomArchivedRequest>(roomId, true)), "AM");
    // The room is archived and not pinned here. Unpinning it still clears the archived flag, so
    // "AM" becomes "M" and not "AM" again.
    EXPECT_EQ(flagsAfter(make<SetRoomPinnedRequest>(roomId, false)), "M");
    EXPECT_EQ(flagsAfter(make<SetRoomPinnedRequest>(roomId, true)), "PM");
    EXPECT_EQ(flagsAfter(make<SetRoomNotificationsMutedRequest>(roomId, false)), "P");
    // The same holds the other way round: taking a pinned room out of the archive also unpins it,
    // and "P" becomes empty.
    EXPECT_EQ(flagsAfter(make<SetRoomArchivedRequest>(roomId, false)), "");
    EXPECT_EQ(membershipOf(ann, roomId), annsBefore);
}

TEST_F(Memberships, personalPermissionsTakeEffectAndLeaveTheFlagsAlone)
{
    // Permissions and flags lie in the same membership record, so a pin set beforehand shows
    // whether writing the one overwrites the other.
    bobs.ask<SetRoomPinnedRequest>(roomId, true);
    RoomPermissions silenced;
    silenced.m_canSendTextMessagesInMainThread = PermissionState::Denied;

    EXPECT_EQ(outcome(anns, make<SetPersonalRoomPermissionsRequest>(bob.m_userId, roomId, silenced)), "");

    EXPECT_TRUE(membershipOf(bob, roomId).m_isPinned);
    EXPECT_EQ(outcome(bobs, posting(roomId, "Hello")), "Permission denied.");
    // The third argument makes this a reply to a stored message. The denial covers the main
    // thread, so replies still pass.
    EXPECT_EQ(outcome(bobs, posting(roomId, "Hello", store(roomId))), "");
    // Personal permissions belong to a membership. Eve has none in this room, so there is nothing
    // to write them to.
    EXPECT_EQ(
        outcome(anns, make<SetPersonalRoomPermissionsRequest>(eve.m_userId, roomId, silenced)),
        QString("UserToRoomRelation not found by userId=%1 and roomId=%2.").arg(eve.m_userId).arg(roomId));
}

} // namespace
