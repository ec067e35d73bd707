/*
 * Times three operations of the model beside baselines: the checksum of a large chart, joining and
 * leaving a room, and resolving permissions. The first two get their data from memberships(). Each
 * figure hands two lambdas to timeBoth and the result to report.
 */
#include "Figure.h"
#include "common/Sha1.h"
#include "model/rooms/UserToRoomRelationBundle.h"
#include "model/rooms/UsersToRoomsChart.h"
#include "serialization/ByteArrayCodec.h"

namespace {

constexpr int RoomsPerUser = 20;

// As many rooms as users, each with RoomsPerUser members.
UserToRoomRelationSet memberships(int count)
{
    // 100,000 memberships give 5,000 users and as many rooms, with ids from 0; a count below
    // RoomsPerUser gives an empty set.
    const int userCount = count / RoomsPerUser;
    QList<UserToRoomRelation> relations;
    for (int userId = 0; userId < userCount; ++userId) {
        // A user's rooms lie 3 apart and wrap at the end: of 5,000 users, the last has rooms 4999,
        // 2, 5 and so on to 56. The offsets end at 57, below the 100 users of the smallest set
        // used here, so no pair comes twice.
        for (int i = 0; i < RoomsPerUser; ++i)
            relations.append(
                UserToRoomRelation::of(userId, (userId + i * 3) % userCount, UserToRoomRelationProperties()));
    }
    return relations;
}

} // namespace

FIGURE(model, usersToRoomsChart)
{
    UsersToRoomsChart chart = UsersToRoomsChart::of(1, EntityIdToLastModifiedMap(),
                                                    EntityIdToLastModifiedMap(), memberships(100'000));
    // Users and rooms share the ids 0 to 4999, so one loop fills both maps.
    for (const qint64 id : chart.m_userToRoomRelations.userIds()) {
        chart.m_userIdToLastModifiedPairs.insert(id, 1000);
        chart.m_roomIdToLastModifiedPairs.insert(id, 2000);
    }

    ByteArrayWriter image;
    image.writeInt8(0);
    image.writeInt64(chart.m_targetUserId);
    image.writeByteArray(chart.m_userIdToLastModifiedPairs.toByteArray());
    image.writeByteArray(chart.m_roomIdToLastModifiedPairs.toByteArray());
    for (const UserToRoomRelation& relation : chart.m_userToRoomRelations) {
        image.writeInt64List({relation.m_userId, relation.m_roomId});
        image.writeByteArray(relation.m_properties.toByteArray());
    }
    if (chart.checksum() != Sha1::hash(image.bytes()))
        qFatal("The baseline hashes other bytes than the chart");

    report("checksum of a chart of 100,000 memberships, beside hashing its bytes in one piece",
           timeBoth([&] { keep(chart.checksum()); }, [&] { keep(Sha1::hash(image.bytes())); }), atMost(3));
}

FIGURE(model, membershipChange)
{
    // User 5 starts in rooms 5, 8, 11 and so on, not in 6. So the pair is new each time, and its
    // removal leaves the bundle ready for the next run.
    const auto joinAndLeave = [](UserToRoomRelationBundle& bundle) {
        bundle.insert(UserToRoomRelation::of(5, 6, UserToRoomRelationProperties()));
        bundle.removeByUserIdAndRoomId(5, 6);
    };
    UserToRoomRelationBundle large(memberships(200'000));
    UserToRoomRelationBundle small(memberships(2'000));
    report("joining and leaving a room among 200,000 memberships, beside 2,000",
           timeBoth([&] { joinAndLeave(large); }, [&] { joinAndLeave(small); }), atMost(2));
}

FIGURE(model, roomPermissions)
{
    RoomPermissionsChain chain;
    chain.append(RoomPermissions::allGranted(), false);
    chain.append(RoomPermissions::allDenied(), true);
    chain.append(RoomPermissions::allGranted(), false);
    report("all 25 permissions of a member resolved over three levels, beside one of them",
           timeBoth([&] { keep(chain.derivative()); },
                    [&] { keep(chain.chainOf(&RoomPermissions::m_canSendNudge).derivativeState()); }));
}
