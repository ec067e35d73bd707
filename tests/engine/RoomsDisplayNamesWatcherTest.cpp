#include "engine/rooms/RoomsDisplayNamesWatcher.h"

#include "EngineFixture.h"

namespace {

struct RoomsDisplayNamesWatcherTest : EngineFixture
{
    void rename(Room renamed, const QString& name)
    {
        renamed.m_roomName = name;
        engine.rooms()->updateRoom(renamed);
    }

    RoomsDisplayNamesWatcher* names = RoomsDisplayNamesWatcher::instance(engine.get());
};

} // namespace

TEST_F(RoomsDisplayNamesWatcherTest, aNameDependsOnTheRoomAndOnWhoLooks)
{
    engine.addPrivateRoom(ann, bob);
    engine.addPrivateRoom(cat, cat);
    rename(engine.addRoom({ann, cat}), " \t");
    rename(room, " Lobby ");

    EXPECT_EQ(names->roomDisplayName(1, 1), " Lobby ");
    EXPECT_EQ(names->roomDisplayName(2, 1), "bob");
    EXPECT_EQ(names->roomDisplayName(2, 2), "ann");
    EXPECT_EQ(names->roomDisplayName(2, 3), "ann, bob");
    EXPECT_EQ(names->roomDisplayName(3, 3), "3");
    EXPECT_EQ(names->roomDisplayName(4, 1), "ann, cat");

    engine.rooms()->deleteRoomByRoomId(1);
    EXPECT_EQ(names->roomDisplayName(1, 1), "1");
    EXPECT_EQ(log.take(QtCriticalMsg), QStringList{"Room not found by roomId=1."});
}

TEST_F(RoomsDisplayNamesWatcherTest, aNameFollowsChangesThatAreNotAnnounced)
{
    engine.addPrivateRoom(ann, bob);
    rename(room, "");
    EXPECT_EQ(names->roomDisplayName(1, 1), "ann, bob");
    EXPECT_EQ(names->roomDisplayName(2, 1), "bob");
    const QSignalBlocker asInAnImport(engine.get());

    engine.addMember(cat, room);
    EXPECT_EQ(names->roomDisplayName(1, 1), "ann, bob, cat");
    engine.users()->updateUser(makeUser(2, "robert"));
    EXPECT_EQ(names->roomDisplayName(2, 1), "robert");
}

TEST_F(RoomsDisplayNamesWatcherTest, signalsTheNamesThatWereAskedForAndHaveChanged)
{
    engine.addPrivateRoom(ann, bob);
    engine.addPrivateRoom(cat, bob);
    for (const qint64 id : {1, 2}) {
        names->roomDisplayName(id, 1);
        names->roomDisplayName(id, 2);
    }
    QStringList changes;
    QObject::connect(
        names, &RoomsDisplayNamesWatcher::roomDisplayNameChanged, [&](qint64 roomId, qint64 viewerId) {
            changes.append(QString("%1 for %2").arg(names->roomDisplayName(roomId, viewerId)).arg(viewerId));
        });

    engine.users()->updateUser(makeUser(2, "robert"));
    rename(room, "Lobby");
    rename(room, "Lobby");

    EXPECT_EQ(changes, (QStringList{"robert for 1", "Lobby for 2", "Lobby for 1"}));
}
