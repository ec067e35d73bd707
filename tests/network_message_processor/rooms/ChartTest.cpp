/*
 * Follows a client as it brings its copy of users and rooms up to date. A chart names the ids that
 * concern the user, with their times of modification and the memberships, and is left out if the
 * client's checksum still fits. The users and rooms themselves are then fetched by id, filtered by
 * what the requester may see and cut to what one frame can hold. Most expectations compare the
 * answers with what the engine stores.
 */
#include "../ConversationFixture.h"

#include "client_server_protocol/messages/Users.h"
#include "engine/rooms/UsersToRoomsCharts.h"
#include "engine/settings/ServerPropertyEngine.h"

#include <QRandomGenerator>

#include <algorithm>

namespace {

class Chart : public ConversationFixture
{
protected:
    // A null chart is a valid result and means that the client's copy is current, so just the
    // response itself must not be null. The default, an empty checksum, fetches the chart in full.
    UsersToRoomsChart bobsChart(const QByteArray& checksum = {})
    {
        const auto response = bobs.ask<UsersToRoomsChartRequest>(checksum);
        EXPECT_FALSE(response.isNull());
        return response.chart();
    }

    // The user is a copy, so the fixture's own record stays as it was and each call starts from
    // that record again.
    void describe(User user, const QString& jobDescription)
    {
        user.m_properties.m_jobDescription = jobDescription;
        engine()->userEngine()->updateUser(user);
    }

    UserSet usersSeenByBob(const FlatSet<qint64>& ids)
    {
        return bobs.ask<UsersByUserIdsRequest>(ids).users();
    }
};

TEST_F(Chart, showsAUserHisRoomsAndTheirMembers)
{
    // Neither this room nor Eve may appear in Bob's chart, since he shares no room with her.
    addPrivateRoom(ann, eve);

    const UsersToRoomsChart chart = bobsChart();

    EXPECT_EQ(chart.m_targetUserId, bob.m_userId);
    EXPECT_EQ(chart.m_userIdToLastModifiedPairs.keys(), (Ids{ann.m_userId, bob.m_userId}));
    EXPECT_EQ(chart.m_roomIdToLastModifiedPairs.keys(), Ids{roomId});
    EXPECT_EQ(chart.m_userToRoomRelations, memberships()->userToRoomRelationsByRoomId(roomId));
}

TEST_F(Chart, isSentOnlyToAClientWhoseCopyDiffers)
{
    const UsersToRoomsChart chart = bobsChart();

    // First the checksum is calculated, then it is known.
    EXPECT_TRUE(bobsChart(chart.checksum()).isNull());
    // The comparison above has left its result with the engine, so the next request can be
    // answered from it.
    EXPECT_TRUE(engine()->usersToRoomsCharts()->isKnownToBeCurrent(bob.m_userId, chart.checksum()));
    EXPECT_TRUE(bobsChart(chart.checksum()).isNull());
    EXPECT_EQ(bobsChart("another"), chart);

    // Renaming changes the room's time of modification and with it the chart. The checksum that
    // was known to be current must lose that standing, or Bob would never hear of the new name.
    anns.ask<RenamePublicRoomRequest>(roomId, "Hall");
    const UsersToRoomsChart renamed = bobsChart(chart.checksum());
    EXPECT_EQ(renamed.m_roomIdToLastModifiedPairs.value(roomId), storedRoom().m_lastModifiedUtcMillis);
    EXPECT_EQ(bobsChart(chart.checksum()), renamed);
    EXPECT_TRUE(bobsChart(renamed.checksum()).isNull());
}

TEST_F(Chart, roomsAreFetchedWithAllTheirMembersAndOnlyByThem)
{
    const qint64 foreignId = addPrivateRoom(ann, eve).m_roomId;
    addPrivateRoom(ann, bob);

    // A room of others and a room that does not exist are left out alike. Bob's private room with
    // Ann is missing because he did not ask for it.
    const auto response = bobs.ask<RoomsByRoomIdsRequest>(FlatSet<qint64>{roomId, foreignId, NoSuchId});

    EXPECT_EQ(response.rooms(), RoomSet{storedRoom()});
    EXPECT_EQ(response.userToRoomRelations(), memberships()->userToRoomRelationsByRoomId(roomId));
}

TEST_F(Chart, usersComeWithoutPasswordsAndWithTheDetailsThatTheRequesterMaySee)
{
    describe(bob, "Builds");
    describe(eve, "Listens");
    const FlatSet<qint64> ids{bob.m_userId, eve.m_userId, NoSuchId};

    const UserSet open = usersSeenByBob(ids);
    GlobalPermissions permissions = engine()->serverPropertyEngine()->basicGlobalPermissions();
    // The denial hides the details of others, while Bob still sees his own. In both answers he is
    // the first user and Eve the last.
    permissions.m_canSeeOtherUsersPropertiesPersonalDetails = PermissionState::Denied;
    engine()->serverPropertyEngine()->setBasicGlobalPermissions(permissions);
    const UserSet hidden = usersSeenByBob(ids);

    ASSERT_EQ(open.size(), 2);
    ASSERT_EQ(hidden.size(), 2);
    EXPECT_EQ(open.last().m_properties.m_jobDescription, "Listens");
    EXPECT_EQ(hidden.last().m_properties.m_jobDescription, "");
    EXPECT_EQ(hidden.first().m_properties.m_jobDescription, "Builds");
    for (const User& user : open.toList() + hidden.toList())
        EXPECT_TRUE(user.m_passwordHash.isEmpty());
}

// What is missing does not exist, to a client. So only that is left out which this one cannot be sent.
TEST_F(Chart, usersAndRoomsEndWhereTheFrameIsFull)
{
    const FlatSet<qint64> all{ann.m_userId, bob.m_userId, eve.m_userId};
    // Without compression 8,000,000 characters are too many, so Ann is skipped. Bob's 4,000,000
    // fit, but Eve's would bring the sum to 8,000,000 again, which leaves Bob alone.
    describe(ann, QString(8'000'000, 'x')); // fits into no plain answer, and must not hide the others
    describe(bob, QString(4'000'000, 'x'));
    describe(eve, QString(4'000'000, 'x'));
    Ids roomIds;
    while (roomIds.size() < 9)
        roomIds.append(addPublicRoom({bob}, QString(1'000'000, 'x')).m_roomId);
    const auto roomsSeenByBob = [&] { return bobs.ask<RoomsByRoomIdsRequest>(FlatSet<qint64>(roomIds)); };

    // A new handshake on the same connection changes whether its answers may be compressed, so
    // both cases can be tried with the same data.
    bobs.handshake(Compression::Forbidden);
    EXPECT_EQ(usersSeenByBob(all).userIds(), FlatSet<qint64>{bob.m_userId});
    EXPECT_EQ(roomsSeenByBob().rooms().roomIds().toList(), roomIds.first(7));
    // The memberships have to end with the same room as the rooms do, or the client would get
    // relations to rooms that it was not sent.
    EXPECT_EQ(roomsSeenByBob().userToRoomRelations().roomIds().toList(), roomIds.first(7));

    bobs.handshake(Compression::Allowed);
    EXPECT_EQ(usersSeenByBob(all).userIds(), all);
    EXPECT_EQ(roomsSeenByBob().rooms().roomIds().toList(), roomIds);

    // Base64 turns 3,000,000 random bytes into 4,000,000 characters, which compress to little less
    // than the 3 MB they came from. Two such users fit into a frame and the third does not. Raw
    // bytes would not survive as text.
    QByteArray noise(3'000'000, Qt::Uninitialized);
    for (const User& user : {ann, bob, eve}) {
        std::ranges::generate(noise, [] { return char(QRandomGenerator::global()->generate()); });
        describe(user, noise.toBase64());
    }
    EXPECT_EQ(usersSeenByBob(all).userIds(), (FlatSet<qint64>{ann.m_userId, bob.m_userId}));
}

} // namespace
