/*
 * Follows what the caches hold through a shutdown and the next start. Closing the cache stores
 * unread summaries, discussion charts and checksums together as a snapshot in LOCAL_DATA_ITEM;
 * opening it takes them over and removes the snapshot. To tell a restored answer from one loaded
 * afresh, the tests write behind the cache or plant a snapshot that claims something false. The
 * fixture asks for one answer of each kind, so that there is something to save.
 */
#include "storage_cache/impl/Snapshot.h"
#include "CacheFixture.h"
#include "common/DataLayerException.h"
#include "common/Sha1.h"
#include "storage/LocalDataItemDao.h"
#include "support/storage/FullDisk.h"

using namespace storage_cache_impl;
using testing::_;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

const QString GivingUp = "Can't deserialize StorageCacheImpl, app start may slow down";

QByteArray listOf(const QByteArrayList& items)
{
    ArgList args;
    for (const QByteArray& item : items)
        args.appendByteArray(item);
    return args.data();
}

class SnapshotTest : public CacheFixture
{
protected:
    // m_message is declared below but set before this body runs, so the answers that are asked for
    // here already include message 1.
    SnapshotTest()
    {
        unreadIds(m_bob);
        messages()->discussionChartByRoomId(m_room.m_roomId);
        messages()->textMessageSummaryChecksum(m_room.m_roomId, 100);
    }

    QList<int> heldCounts() const
    {
        return {sizeOf("m_unreadTextMessagesSummaryCache"), sizeOf("m_discussionChartCache"),
                sizeOf("m_textMessageSummaryChecksumCache")};
    }

    QStringList storedSnapshots() const
    {
        return m_database.query("SELECT hex(DATA) FROM LOCAL_DATA_ITEM WHERE DATA_TYPE = 2");
    }

    // It stands behind the good one of the shutdown.
    void restartWith(const QByteArray& snapshot)
    {
        stop();
        m_database.query("INSERT INTO LOCAL_DATA_ITEM VALUES (1000, 2, x'" + snapshot.toHex() + "')");
        start();
        cache()->commit();
    }

    const TextMessage m_message = addMessage(cache(), m_ann, m_room);
    const QList<int> m_none = {0, 0, 0};
};

} // namespace

TEST_F(SnapshotTest, hasItsStoredForm)
{
    const QByteArray unread =
        listOf({UnreadTextMessagesSummary::of(2, QMap<qint64, FlatSet<qint64>>{{1, {1}}}).toByteArray()});
    // Keys and headers are spelled out as bytes, so a change of the stored form fails here even if
    // saving and loading still agree with each other.
    const QByteArray charts =
        hex("08 0100000000000000")
        + listOf({uncached()->textMessageDao()->discussionChartByRoomId(1).toByteArray()});
    const QByteArray checksums = hex("08 0100000000000000  18 22000000  08 6400000000000000  18 14000000")
                                 + uncached()->textMessageDao()->textMessageSummaryChecksum(1, 100);
    const QByteArray content = listOf({unread, charts, checksums});

    cache()->saveCache(); // the shutdown's takes its place
    stop();
    // The three bytes in front carry the version, 1001, which the case with 04 0100 below fails
    // on. The digest covers the content alone.
    const QByteArray expected = hex("04 e903") + listOf({content, Sha1::hash(content)});
    // toHex writes small letters, the query's hex() capitals.
    EXPECT_EQ(storedSnapshots(), QStringList{expected.toHex().toUpper()});
}

TEST_F(SnapshotTest, isAnsweredFromAfterARestartAndUsedOnce)
{
    const QByteArray checksum = messages()->textMessageSummaryChecksum(m_room.m_roomId, 100);
    restart();
    cache()->commit();
    EXPECT_THAT(storedSnapshots(), IsEmpty());

    // The database now has no messages in the room, so answers that still name message 1 come from
    // the snapshot.
    uncached()->textMessageDao()->deleteTextMessagesByRoomId(m_room.m_roomId);
    EXPECT_EQ(unreadIds(m_bob), FlatSet<qint64>{1});
    EXPECT_EQ(messages()->discussionChartByRoomId(m_room.m_roomId).m_topLevelTextMessageIds,
              FlatSet<qint64>{1});
    EXPECT_EQ(messages()->textMessageSummaryChecksum(m_room.m_roomId, 100), checksum);
    EXPECT_THAT(complaints(), IsEmpty());
}

TEST_F(SnapshotTest, isGoneWhenAnotherProgramHasChangedTheDatabase)
{
    stop();
    m_database.query("DELETE FROM TEXT_MESSAGE");
    start();
    // An outdated snapshot is dropped without a warning, unlike a damaged one.
    EXPECT_EQ(heldCounts(), m_none);
    EXPECT_TRUE(unreadIds(m_bob).isEmpty());
    EXPECT_THAT(complaints(), IsEmpty());
}

TEST_F(SnapshotTest, thatIsSavedEarlyGoesWithTheNextWrite)
{
    cache()->saveCache();
    cache()->commit();
    EXPECT_EQ(storedSnapshots().size(), 1);

    // A commit alone left the early snapshot in place. After a write it would give old answers at
    // the next start, so it must go.
    addMessage(cache(), m_ann, m_room);
    cache()->commit();
    EXPECT_THAT(storedSnapshots(), IsEmpty());
}

TEST_F(SnapshotTest, thatIsDamagedIsLoggedAndLeavesNothingBehind)
{
    // Claims that message 99 is unread, though there is none. A snapshot taken over in spite of
    // its damage would give itself away by that id.
    const QByteArray lie =
        listOf({UnreadTextMessagesSummary::of(2, QMap<qint64, FlatSet<qint64>>{{1, {99}}}).toByteArray()});
    const QByteArray sound = Snapshot::seal(listOf({lie, {}, {}}));
    const auto flipped = [&](qsizetype index) {
        // Flips the lowest bit of one byte. Byte 20 lies in the content, the last one in the
        // digest.
        QByteArray bytes = sound;
        bytes[index] = char(bytes[index] ^ 1);
        return bytes;
    };
    // Where a case calls Snapshot::seal the digest matches, so the reading of the parts has to
    // fail. The bad chart comes with a well-formed summary, of which nothing may stay either.
    const struct
    {
        const char* name;
        QByteArray snapshot;
        testing::Matcher<QString> reason;
    } cases[] = {
        {"empty", {}, _},
        {"cut short", sound.chopped(1), QString(R"("Cannot create ArgList from QByteArray")")},
        {"of another server, or of this one before it counted its versions", hex("04 0100") + sound.sliced(3),
         QString("Wrong serialization version: 1 ,  1001 expected")},
        {"changed content", flipped(20), QString("Checksum mismatch")},
        {"changed digest", flipped(sound.size() - 1), QString("Checksum mismatch")},
        {"a part missing", Snapshot::seal(listOf({lie, {}})), _},
        {"bad summary", Snapshot::seal(listOf({listOf({"?"}), {}, {}})), _},
        {"bad chart", Snapshot::seal(listOf({lie, hex("08 0100000000000000") + listOf({"?"}), {}})), _},
        {"key without a value", Snapshot::seal(listOf({lie, {}, hex("08 0100000000000000")})), _},
    };
    for (const auto& [name, snapshot, reason] : cases) {
        SCOPED_TRACE(name);
        restartWith(snapshot);
        // Exactly two warnings are due, the reason and then the notice of giving up.
        EXPECT_THAT(complaints(), ElementsAre(reason, GivingUp));
        EXPECT_EQ(heldCounts(), m_none);
        EXPECT_THAT(storedSnapshots(), IsEmpty());
        EXPECT_EQ(unreadIds(m_bob), FlatSet<qint64>{1});
    }

    // Undamaged, the same claim is believed, so the cases above failed for their damage and not
    // for what they say.
    restartWith(sound);
    EXPECT_EQ(unreadIds(m_bob), FlatSet<qint64>{99});
}

TEST_F(SnapshotTest, thatFindsTheDiskFullIsLoggedAndTheShutdownGoesOn)
{
    // Stores the message while there is room, so that only the snapshot is at stake in stop().
    cache()->commit();
    {
        const FullDisk fullDisk;
        stop();
    }
    EXPECT_TRUE(m_log.contains("disk is full"));
    EXPECT_TRUE(m_database.isIntact());

    start();
    EXPECT_EQ(heldCounts(), m_none);
    EXPECT_EQ(messages()->findTextMessageByTextMessageId(1), m_message);
}

TEST_F(SnapshotTest, holdsNoLostWriteWhenTheFailureItselfEndsTheServer)
{
    cache()->commit();
    addMessage(cache(), m_ann, m_room);
    const auto failToCommit = [&] {
        // Locals are destroyed in reverse order, so fullDisk is gone when stop() runs and a
        // snapshot could be stored again. The cache has seen message 2, whose commit has just
        // failed.
        const auto shutDown = qScopeGuard([&] { stop(); });
        const FullDisk fullDisk;
        uncached()->commit(); // as the timer does, behind the cache
    };
    EXPECT_THROW(failToCommit(), DataLayerException);

    start();
    // A 2 in this answer would come from a snapshot that outlived the lost write.
    EXPECT_EQ(unreadIds(m_bob), FlatSet<qint64>{1});
}
