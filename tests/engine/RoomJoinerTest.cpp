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

    Ids catsRooms() const { return engine.memberships()->roomIdsByUserId(cat.m_userId); }
    QStringList ordersLeft() const { return engine.query("SELECT DATA_TYPE FROM LOCAL_DATA_ITEM"); }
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

TEST_F(RoomJoinerTest, copiesMembersInSlicesAsTheyAre)
{
    constexpr int Count = 20'000;
    const UserToRoomRelation moderator = engine.addModerator(cat, room);
    for (int i = 0; i < Count; ++i)
        engine.storage()->userToRoomRelationDao()->insertOrReplaceUserToRoomRelation(
            makeMembership(addUser(engine.storage(), QString::number(i)).m_userId, room.m_roomId));
    const Room clone = engine.addRoom({ann});
    const Ids memberIds = engine.memberships()->userIdsByRoomId(room.m_roomId);
    const qint64 deletedUserId = memberIds.last();
    qsizetype countBetweenSlices = 0;
    QTimer::singleShot(0, engine.get(), [&] {
        countBetweenSlices = engine.memberships()->userIdsByRoomId(clone.m_roomId).size();
        engine.users()->deleteUserByUserId(deletedUserId);
    });

    bool isReported = false;
    engine.memberships()->copyMembers(room.m_roomId, clone.m_roomId, [&] { isReported = true; });
    ASSERT_TRUE(waitUntil([&] { return isReported; }));

    EXPECT_GT(countBetweenSlices, 1);
    EXPECT_LT(countBetweenSlices, Count);
    EXPECT_EQ(engine.memberships()->userIdsByRoomId(clone.m_roomId), memberIds.without({deletedUserId}));
    EXPECT_EQ(engine.memberships()
                  ->findUserToRoomRelationByUserIdAndRoomId(cat.m_userId, clone.m_roomId)
                  .m_properties,
              moderator.m_properties);
    EXPECT_EQ(ordersLeft(), QStringList());
}

TEST_F(RoomJoinerTest, endsWithItsUser)
{
    const Ids ids = addRooms(20'000);
    QTimer::singleShot(0, engine.get(), [&] { engine.users()->deleteUserByUserId(cat.m_userId); });
    engine.memberships()->joinRooms(cat.m_userId, ids, [] {});

    ASSERT_TRUE(waitUntil([&] { return ordersLeft().isEmpty(); }));
    EXPECT_EQ(catsRooms(), Ids());
}
