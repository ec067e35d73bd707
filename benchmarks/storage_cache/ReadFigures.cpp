/*
 * Measures reads through the cache on the large organisation: held entities, a start from a saved
 * snapshot, searches in the room of a million messages, and memory. A Read pairs a table with a
 * lookup that takes a Storage, so one lookup runs on the cache and on the plain StorageImpl alike.
 * The timings of held entities and searches first ask once outside the clock, while the start
 * figure counts that first loading.
 */
#include "Figure.h"
#include "storage/LocalDataItemDao.h"
#include "storage/RoomDao.h"
#include "storage/TextMessageDao.h"
#include "storage/UserDao.h"
#include "storage/UserToRoomRelationDao.h"
#include "storage/sqlite/StorageImpl.h"
#include "storage_cache/Organisation.h"

#include <malloc.h>

namespace {

// These two have to match Organisation::large(), or the lookups below ask for ids that do not
// exist.
constexpr qint64 UserCount = 10'000;
constexpr qint64 RoomCount = 20'000;
constexpr qint64 HeldMessageCount = 10'000;

// Each takes a number that counts up, and jumps about with it among all the entities of its kind.
struct Read
{
    const char* entity;
    const char* table;
    void (*find)(Storage* storage, qint64 turn);
};

// 7919 shares no factor with the counts, so the turns pass through all ids before one repeats:
// turn 0 asks for user 1, turn 1 for 7920, turn 2 for 5839. The memory figure lists its counts in
// the order of these entries.
const Read wholeTables[] = {
    {"user", "USER",
     [](Storage* s, qint64 turn) { keep(s->userDao()->findUserByUserId(1 + turn * 7919 % UserCount)); }},
    {"room", "ROOM",
     [](Storage* s, qint64 turn) { keep(s->roomDao()->findRoomByRoomId(1 + turn * 7919 % RoomCount)); }},
    {"membership", "USER_TO_ROOM_RELATION",
     [](Storage* s, qint64 turn) {
         // The number of a membership as the Organisation constructor counts them, so that its
         // formula gives a pair that exists. Turn 1 has i = 104,729, thus user 8952 in room 10473;
         // the 10 below is the number of members in a room.
         const qint64 i = turn * 104'729 % (UserCount * Organisation::RoomsPerUser);
         keep(s->userToRoomRelationDao()->findUserToRoomRelationByUserIdAndRoomId(1 + i * 7919 % UserCount,
                                                                                  1 + i / 10));
     }},
};

const Read messages = {
    "message", "TEXT_MESSAGE", [](Storage* s, qint64 turn) {
        keep(s->textMessageDao()->findTextMessageByTextMessageId(1 + turn * 7919 % HeldMessageCount));
    }};

void holdMessages(Storage* storage)
{
    // These turns meet the ids 1 to 10,000 once each, so exactly HeldMessageCount messages are
    // asked for.
    for (qint64 turn = 0; turn < HeldMessageCount; ++turn)
        messages.find(storage, turn);
}

// Without what SQLite keeps of the file.
qint64 bytesInUse()
{
    // uordblks counts what is in use in the heap, and hblkhd the large blocks that malloc maps on
    // their own; a big table could be missed without the second.
    const struct mallinfo2 heap = mallinfo2();
    return qint64(heap.uordblks + heap.hblkhd) - sqlite3_memory_used();
}

// Every room has been opened, the one with all the messages too, and every tenth user, who reads what he is
// sent, has asked for his unread messages.
LocalDataItem snapshotAfterADayOfUse(const Organisation& organisation)
{
    const auto cache = organisation.open();
    TextMessageDao* dao = cache->textMessageDao();
    for (qint64 roomId = 1; roomId <= RoomCount; ++roomId) {
        dao->textMessageSummaryChecksum(roomId, 1000);
        dao->discussionChartByRoomId(roomId);
    }
    for (qint64 userId = 1; userId <= UserCount; userId += 10)
        dao->unreadTextMessagesSummaryByUserId(userId);
    // open() has deleted any older snapshot, so without this there would be none to select below.
    cache->saveCache();
    return cache->localDataItemDao()
        ->selectLocalDataItemsByDataType(LocalDataItemDataType::StorageCache, 1)
        .first();
}

void leaveSnapshot(const Organisation& organisation, const LocalDataItem& snapshot)
{
    // Putting the same snapshot back gives each start the same work, whatever the cache before it
    // saved.
    StorageImpl storage(organisation.path());
    storage.localDataItemDao()->deleteLocalDataItemsByDataType(snapshot.m_dataType);
    storage.localDataItemDao()->insertOrReplaceLocalDataItem(snapshot);
}

} // namespace

FIGURE(storage_cache, heldEntity)
{
    const auto cache = Organisation::large().open();
    StorageImpl database(Organisation::large().path());
    holdMessages(cache.get());

    for (const Read& read : {messages, wholeTables[0], wholeTables[1], wholeTables[2]}) {
        // Both lambdas advance the same turn, so neither gets the id that the other has just asked
        // for.
        qint64 turn = 0;
        read.find(cache.get(), turn);
        const Times times =
            timeBoth([&] { read.find(cache.get(), ++turn); }, [&] { read.find(&database, ++turn); });
        report(QString("a %1 that is held, beside the database's answer").arg(read.entity), times);
        report("    beside a microsecond", {times.seconds, 1e-6}, atMost(1));
    }
}

FIGURE(storage_cache, start)
{
    const Organisation& organisation = Organisation::large();
    const LocalDataItem snapshot = snapshotAfterADayOfUse(organisation);

    // Each side keeps its own best round; infinity lets the first round set both.
    Times best{qInf(), qInf()};
    for (int round = 0; round < 25; ++round) {
        leaveSnapshot(organisation, snapshot);
        // Declared outside the lambda, so that building the cache is timed but destroying it is
        // not. reset() then ends it before the baseline opens the file.
        std::optional<StorageCache> cache;
        best.seconds = std::min(best.seconds, secondsOf([&] {
                                    cache.emplace(std::make_unique<StorageImpl>(organisation.path()));
                                    cache->commit();
                                    for (const Read& read : wholeTables)
                                        read.find(&*cache, 0);
                                }));
        cache.reset();
        best.baselineSeconds = std::min(best.baselineSeconds, secondsOf([&] {
                                            BareSqlite sqlite(organisation.path());
                                            for (const Read& read : wholeTables)
                                                keep(sqlite.readTable(read.table));
                                        }));
    }
    report(QString("start with a snapshot of %1 kB and first reads, beside reading the tables")
               .arg(snapshot.m_data.size() / 1000),
           best, atMost(2));
}

FIGURE(storage_cache, searchInALargeRoom)
{
    const auto cache = Organisation::large().open();
    const StorageImpl database(Organisation::large().path());
    const auto reportSearch = [&](const QString& title, const auto& search) {
        search(cache->textMessageDao()); // the first one reads the room
        report(title + " among 1,000,000 messages, beside the database",
               timeBoth([&] { search(cache->textMessageDao()); }, [&] { search(database.textMessageDao()); }),
               atMost(0.05));
    };
    reportSearch("the page of an empty discussion",
                 [](TextMessageDao* dao) { keep(dao->selectNextTextMessagesInRoom(1, 1, 0, 50)); });

    // Message n is created n milliseconds after a fixed time, so 1,000 ms from message 500,000
    // take in about a thousand of the million ids.
    const qint64 midway = Organisation::message(500'000, 1, 1).m_createdUtcMillis;
    reportSearch("the ids of a time span", [&](TextMessageDao* dao) {
        keep(dao->topLevelTextMessageIdRangeByRoomIdAndCreatedTimeRange(1, TimeRange(midway, midway + 1000)));
    });
}

FIGURE(storage_cache, memory)
{
    const auto cache = Organisation::large().open();
    BareSqlite sqlite(Organisation::large().path());
    const auto reportBytes = [&](const Read& read, qint64 heldCount, qint64 rowCount, const auto& hold) {
        // The difference of two readings is what hold() left behind. The table is read for its row
        // size only afterwards, so that this does not count.
        const qint64 before = bytesInUse();
        hold();
        const qint64 held = bytesInUse() - before;
        report(QString("memory of a held %1, beside the bytes of its row").arg(read.entity),
               double(held) / double(heldCount), double(sqlite.readTable(read.table)) / double(rowCount),
               "B");
    };

    const qint64 counts[] = {UserCount, RoomCount, UserCount * Organisation::RoomsPerUser};
    for (size_t i = 0; i < std::size(wholeTables); ++i)
        reportBytes(wholeTables[i], counts[i], counts[i], [&] { wholeTables[i].find(cache.get(), 0); });
    // 10,000 messages are held but readTable passes over the whole table, hence two different
    // counts.
    reportBytes(messages, HeldMessageCount, cache->textMessageDao()->textMessageCount(),
                [&] { holdMessages(cache.get()); });
}
