/*
 * Checks which users, rooms and memberships the chart of a user contains, and that the charts and
 * checksums kept by the engine follow its changes. A freshly built chart is the yardstick: the
 * first tests compare it with literal values, and the last one compares the kept charts with it
 * after every random change.
 */
#include "engine/rooms/UsersToRoomsCharts.h"

#include "EngineFixture.h"
#include "engine/rooms/UsersToRoomsChartBuilder.h"

#include <QRandomGenerator>

namespace {

struct UsersToRoomsChartsTest : EngineFixture
{
    // Reads the engine's present data on each call and so bypasses whatever the charts object
    // keeps.
    UsersToRoomsChart built(qint64 userId) const
    {
        return UsersToRoomsChartBuilder(userId, engine.get()).buildMasterChart();
    }

    UsersToRoomsCharts* charts = engine->usersToRoomsCharts();
};

} // namespace

TEST_F(UsersToRoomsChartsTest, aUserSeesHisRoomsTheirMembersAndTheirAuthors)
{
    const User dan = engine.addUser("dan");
    engine.addMessage(cat, room);
    engine.addMessage(dan, engine.addRoom({bob, dan}));

    // Cat wrote in room 1 without being a member, so she is listed but has no membership. Dan,
    // user 4, shares only room 2 with bob, so ann sees neither him nor that room.
    EXPECT_EQ(built(1),
              UsersToRoomsChart::of(1, EntityIdToLastModifiedMap{{1, 1001}, {2, 2001}, {3, 3001}},
                                    EntityIdToLastModifiedMap{{1, 1001}},
                                    UserToRoomRelationSet{makeMembership(1, 1), makeMembership(2, 1)}));
    // Having written in room 1 does not let cat see it; she gets herself alone.
    EXPECT_EQ(built(3), UsersToRoomsChart::of(3, EntityIdToLastModifiedMap{{3, 3001}},
                                              EntityIdToLastModifiedMap(), UserToRoomRelationSet()));
}

TEST_F(UsersToRoomsChartsTest, anAdministratorSeesAllUsersButOnlyHisRooms)
{
    engine.addRoom({engine.addAdmin("root")});

    EXPECT_EQ(built(4).m_userIdToLastModifiedPairs.entityIds(), (Ids{1, 2, 3, 4}));
    // The wider view covers users only: room 1 and its memberships stay out of the administrator's
    // chart.
    EXPECT_EQ(built(4).m_roomIdToLastModifiedPairs.entityIds(), Ids{2});
    EXPECT_EQ(built(4).m_userToRoomRelations, UserToRoomRelationSet{makeMembership(4, 2)});
}

TEST_F(UsersToRoomsChartsTest, anUnknownUserSeesNothing)
{
    EXPECT_EQ(built(9), UsersToRoomsChart::of(9, EntityIdToLastModifiedMap(), EntityIdToLastModifiedMap(),
                                              UserToRoomRelationSet()));
    EXPECT_EQ(log.take(QtCriticalMsg), QStringList{"User not found by userId=9."});
}

TEST_F(UsersToRoomsChartsTest, aChecksumOutlivesTheChangesThatItsUserCannotSee)
{
    EXPECT_FALSE(charts->isKnownToBeCurrent(1, ""));
    const qint64 oldVersion = charts->versionOf(1);
    charts->keepChecksum(1, oldVersion, "old");

    // Ann sees bob already, and his private room with cat is hidden from her, so her checksum
    // stays current. Cat joining room 1 does change her chart.
    engine.addMessage(bob, room);
    engine.addPrivateRoom(bob, cat);
    EXPECT_TRUE(charts->isKnownToBeCurrent(1, "old"));
    EXPECT_FALSE(charts->isKnownToBeCurrent(1, "other"));

    engine.addMember(cat, room);
    EXPECT_FALSE(charts->isKnownToBeCurrent(1, "old"));

    charts->keepChecksum(1, charts->versionOf(1), "new");
    // A checksum comes with the version it was made for. This one arrives late with an outdated
    // version and must not replace "new".
    charts->keepChecksum(1, oldVersion, "old");
    EXPECT_EQ(charts->keptChecksumOf(1), "new");
}

TEST_F(UsersToRoomsChartsTest, whatIsKeptIsNeverStaleEvenWithTheSignalBlocked)
{
    // The fixed seed repeats the same draws, so a failing step can be reached again.
    QRandomGenerator random(7);
    // Needs a set that is not empty, which the loop below ensures for users and rooms before it
    // draws a change.
    const auto anyOf = [&](const auto& set) { return set.at(random.bounded(int(set.size()))); };
    const auto anyUser = [&] { return anyOf(engine.users()->allUsers()); };
    const auto anyRoom = [&] { return anyOf(engine.rooms()->allRooms()); };
    const auto anyMembership = [&] { return makeMembership(anyUser().m_userId, anyRoom().m_roomId); };
    qint64 step = 0;
    // Takes the entity by value and reads step by reference, so an update carries the time of the
    // current step and differs from the stored state.
    const auto modified = [&](auto entity) {
        entity.m_lastModifiedUtcMillis = step;
        return entity;
    };
    // Many of these are refused, which is a case too.
    const std::function<void()> changes[] = {
        [&] { engine.users()->updateUser(modified(anyUser())); },
        [&] { engine.users()->deleteUserByUserId(anyUser().m_userId); },
        [&] { engine.rooms()->createPrivateRoom(anyUser().m_userId, anyUser().m_userId); },
        [&] { engine.rooms()->updateRoom(modified(anyRoom())); },
        [&] { engine.rooms()->deleteRoomByRoomId(anyRoom().m_roomId); },
        [&] {
            engine.rooms()->clearChatHistory(anyRoom().m_roomId, {0, 1'000'000});
        },
        [&] { engine.memberships()->createUserToRoomRelation(anyMembership()); },
        [&] {
            UserToRoomRelation pinned = anyMembership();
            pinned.m_properties.m_isPinned = true;
            engine.memberships()->updateUserToRoomRelation(pinned);
        },
        [&] {
            const UserToRoomRelation left = anyMembership();
            engine.memberships()->deleteUserToRoomRelationByUserIdAndRoomId(left.m_userId, left.m_roomId);
        },
        [&] { engine.addMessage(anyUser(), anyRoom()); },
        [&] { engine.addMessage(anyUser(), anyRoom()); },
        [&] {
            const TextMessage last = engine.messages()->lastTopLevelTextMessageInRoom(anyRoom().m_roomId);
            engine.messages()->deleteTextMessageByTextMessageId(last.m_textMessageId);
        },
    };
    // With the engine's own signals blocked, the charts have to learn of a change in some other
    // way than through them.
    const QSignalBlocker blocker(engine.get());

    for (; step < 1500; ++step) {
        // Deletions would otherwise use up the entities. From the fixture's three users and one
        // room, steps 0 and 1 add users, steps 2 and 3 add rooms, and step 4 makes the first
        // random change.
        if (engine.users()->allUsers().size() < 5)
            engine.addUser("user" + QString::number(step));
        else if (engine.rooms()->allRooms().size() < 3)
            engine.addRoom({anyUser(), anyUser()});
        else
            changes[random.bounded(int(std::size(changes)))]();

        // Asking for every user also has each chart kept before the next change, so a chart that
        // misses a change fails in that very step.
        for (const qint64 userId : engine.users()->allUsers().userIds())
            ASSERT_EQ(charts->chartOf(userId), built(userId)) << "step " << step;
    }
}
