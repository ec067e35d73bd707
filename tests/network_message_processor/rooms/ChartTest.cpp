#include "../ConversationFixture.h"

#include "client_server_protocol/messages/Users.h"
#include "engine/rooms/UsersToRoomsCharts.h"
#include "engine/settings/ServerPropertyEngine.h"

namespace {

class Chart : public ConversationFixture
{
protected:
    UsersToRoomsChart bobsChart(const QByteArray& checksum = {})
    {
        const auto response = bobs.ask<UsersToRoomsChartRequest>(checksum);
        EXPECT_FALSE(response.isNull());
        return response.chart();
    }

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
    EXPECT_TRUE(engine()->usersToRoomsCharts()->isKnownToBeCurrent(bob.m_userId, chart.checksum()));
    EXPECT_TRUE(bobsChart(chart.checksum()).isNull());
    EXPECT_EQ(bobsChart("another"), chart);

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

TEST_F(Chart, usersAndRoomsEndWhereTheAnswerIsFull)
{
    describe(ann, QString(8'000'000, 'x')); // fits into no answer, and must not hide the others
    describe(bob, QString(4'000'000, 'x'));
    describe(eve, QString(4'000'000, 'x'));
    EXPECT_EQ(usersSeenByBob({ann.m_userId, bob.m_userId, eve.m_userId}).userIds().toList(),
              Ids{bob.m_userId});

    Ids roomIds;
    while (roomIds.size() < 9)
        roomIds.append(addPublicRoom({bob}, QString(1'000'000, 'x')).m_roomId);
    const auto response = bobs.ask<RoomsByRoomIdsRequest>(FlatSet<qint64>(roomIds));
    EXPECT_EQ(response.rooms().roomIds().toList(), roomIds.first(7));
    EXPECT_EQ(response.userToRoomRelations().roomIds().toList(), roomIds.first(7));
}

} // namespace
