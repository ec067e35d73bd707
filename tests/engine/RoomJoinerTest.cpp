#include "EngineFixture.h"
#include "storage/LocalDataItemDao.h"
#include "support/Wait.h"

#include <QTimer>

namespace {

class RoomJoinerTest : public EngineFixture
{
protected:
    Ids addRooms(int count)
    {
        QList<qint64> ids;
        for (int i = 0; i < count; ++i)
            ids.append(addRoom(engine.storage(), {ann}).m_roomId);
        return ids;
    }

    // Some of them with properties of their own.
    UserToRoomRelationSet addMembers(int count)
    {
        QList<UserToRoomRelation> members;
        for (int i = 0; i < count; ++i) {
            const User user = addUser(engine.storage(), QString::number(i));
            members.append(makeMembership(user.m_userId, newRoom.m_roomId));
            members.last().m_properties.m_isPinned = i % 3 == 0;
        }
        members.last().m_properties.m_personalRoomPermissions.m_canRecordMeetings = PermissionState::Denied;
        return members;
    }
    UserToRoomRelationSet newMembers() const
    {
        return engine.memberships()->userToRoomRelationsByRoomId(newRoom.m_roomId);
    }

    Ids catsRooms() const { return engine.memberships()->roomIdsByUserId(cat.m_userId); }
    QStringList ordersLeft() const { return engine.query("SELECT DATA_TYPE FROM LOCAL_DATA_ITEM"); }

    const Room newRoom = makeRoom(engine.rooms()->nextRoomId());
};

} // namespace

TEST_F(RoomJoinerTest, joinsThousandsInSlicesAndHeedsWhatOthersDoMeanwhile)
{
    const Ids ids = addRooms(20'000);
    const UserToRoomRelation moderator = engine.addModerator(cat, makeRoom(ids.last()));
    const qint64 deletedId = ids.toList().at(ids.size() - 2);
    qsizetype countBetweenSlices = 0;
    QTimer::singleShot(0, engine.get(), [&] {
        countBetweenSlices = catsRooms().size();
        engine.rooms()->deleteRoomByRoomId(deletedId);
    });

    bool isReported = false;
    engine.memberships()->joinRooms(cat.m_userId, ids, [&] { isReported = true; });
    EXPECT_FALSE(isReported);
    ASSERT_TRUE(waitUntil([&] { return isReported; }));

    EXPECT_GT(countBetweenSlices, 1);
    EXPECT_LT(countBetweenSlices, ids.size());
    EXPECT_EQ(catsRooms(), ids.without({deletedId}));
    EXPECT_EQ(engine.memberships()->findUserToRoomRelationByUserIdAndRoomId(cat.m_userId, ids.last()),
              moderator);
    EXPECT_EQ(ordersLeft(), QStringList());
}

TEST_F(RoomJoinerTest, goesOnAfterAKill)
{
    ArgList args;
    args.appendInt64List({cat.m_userId, room.m_roomId});
    engine.storage()->localDataItemDao()->insertOrReplaceLocalDataItem(
        LocalDataItem::of(1, LocalDataItemDataType::RoomsToJoin, args.data()));

    runPendingEvents(); // the engine has just been made
    EXPECT_TRUE(waitUntil([&] { return ordersLeft().isEmpty(); }));
    EXPECT_EQ(catsRooms(), Ids{room.m_roomId});
}

TEST_F(RoomJoinerTest, fillsANewRoomInSlicesAndAnnouncesItWhenAllAreThere)
{
    runPendingEvents(); // the engine looks for orders of its own first
    const UserToRoomRelationSet members = addMembers(20'000);
    const qint64 deletedUserId = members.last().m_userId;
    qsizetype countBetweenSlices = 0;
    QTimer::singleShot(0, engine.get(), [&] {
        countBetweenSlices = newMembers().size();
        engine.users()->deleteUserByUserId(deletedUserId);
    });
    events.take();

    bool isReported = false;
    engine.memberships()->createLargeRoom(newRoom, members.first(), members, [&] { isReported = true; });
    ASSERT_TRUE(waitUntil([&] { return isReported; }));

    EXPECT_GT(countBetweenSlices, 1);
    EXPECT_LT(countBetweenSlices, members.size());
    UserToRoomRelationSet expected = members;
    expected.removeAllByUserId(deletedUserId);
    EXPECT_EQ(newMembers(), expected);
    const QStringList announced = events.take().filter("Created");
    EXPECT_EQ(announced.size(), members.size() + 1); // one has gone, and the order is announced too
    EXPECT_EQ(announced.last(), "RoomCreated " + QString::number(newRoom.m_roomId));
    EXPECT_EQ(ordersLeft(), QStringList());
}

TEST_F(RoomJoinerTest, fillsANewRoomAfterAKillWhateverHasBecomeOfTheOldOne)
{
    const UserToRoomRelationSet members = addMembers(5);
    TestEngine killed;
    const EngineEventRecorder ordersGiven(killed.get());
    killed.memberships()->createLargeRoom(newRoom, members.first(), members, [] {});

    engine.storage()->roomDao()->insertOrReplaceRoom(newRoom);
    engine.storage()->localDataItemDao()->insertOrReplaceLocalDataItem(
        ordersGiven.last<LocalDataItemCreatedEngineEvent>().localDataItem());
    runPendingEvents(); // the engine has just been made
    EXPECT_TRUE(waitUntil([&] { return ordersLeft().isEmpty(); }));
    EXPECT_EQ(newMembers(), members);
}

TEST_F(RoomJoinerTest, fillsTheCloneThatAnEarlierVersionHasBegun)
{
    ArgList args;
    args.appendInt64List({room.m_roomId, newRoom.m_roomId});
    engine.storage()->roomDao()->insertOrReplaceRoom(newRoom);
    engine.storage()->localDataItemDao()->insertOrReplaceLocalDataItem(
        LocalDataItem::of(1, LocalDataItemDataType::MembersToCopy, args.data()));

    runPendingEvents(); // the engine has just been made
    EXPECT_TRUE(waitUntil([&] { return ordersLeft().isEmpty(); }));
    EXPECT_EQ(newMembers().userIds(), engine.users()->userIdsByRoomId(room.m_roomId));
    EXPECT_FALSE(newMembers().isEmpty());
}

TEST_F(RoomJoinerTest, endsWithItsUser)
{
    const Ids ids = addRooms(20'000);
    QTimer::singleShot(0, engine.get(), [&] { engine.users()->deleteUserByUserId(cat.m_userId); });
    engine.memberships()->joinRooms(cat.m_userId, ids, [] {});

    ASSERT_TRUE(waitUntil([&] { return ordersLeft().isEmpty(); }));
    EXPECT_EQ(catsRooms(), Ids());
}
