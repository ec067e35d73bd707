// What the engine adds to a write, and what it saves the many clients that ask for their charts.
#include "Figure.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UsersToRoomsChartBuilder.h"
#include "engine/rooms/UsersToRoomsCharts.h"
#include "engine/users/UserEngine.h"
#include "storage/TextMessageDao.h"
#include "storage/sqlite/StorageImpl.h"
#include "storage_cache/StorageCache.h"

#include <QDateTime>
#include <QTemporaryDir>

#include <malloc.h>

namespace {

constexpr qint64 CommonRoomId = 1;

// Users with the ids from 1, all in the common room, and two by two in a private one.
struct Organisation
{
    explicit Organisation(qint64 userCount)
    {
        UserToRoomRelationSet members;
        for (qint64 id = 1; id <= userCount; ++id) {
            engine.userEngine()->createUser(User::of(id, QString("user%1").arg(id), QString(),
                                                     UserStatus::Active, false, UserProperties(), 1, 1));
            members.insert(UserToRoomRelation::of(id, CommonRoomId, UserToRoomRelationProperties()));
        }
        RoomEngine* rooms = engine.roomEngine();
        rooms->createRoom(Room::of(rooms->nextRoomId(), RoomType::Public, "All", RoomProperties(), 1, 1),
                          members);
        for (qint64 id = 1; id < userCount; id += 2)
            rooms->createPrivateRoom(id, id + 1);
        storage->commit();
    }

    QTemporaryDir folder;
    Storage* storage = new StorageCache(std::make_unique<StorageImpl>(folder.filePath("engine.db")));
    Engine engine{std::unique_ptr<Storage>(storage)};
};

// Assigning a chart would only share its data.
void copyContents(const UsersToRoomsChart& chart)
{
    const UserToRoomRelationSet& relations = chart.m_userToRoomRelations;
    keep(chart.m_userIdToLastModifiedPairs.toByteArray());
    keep(chart.m_roomIdToLastModifiedPairs.toByteArray());
    keep(QList<UserToRoomRelation>(relations.begin(), relations.end()));
}

double heapMegabytes()
{
    const struct mallinfo2 heap = mallinfo2();
    return double(heap.uordblks + heap.hblkhd) / (1 << 20);
}

} // namespace

// Neither side commits: a flush of the disk would hide the difference.
FIGURE(engine, createTextMessage)
{
    const Organisation organisation(1'000);
    const QString text(80, 'x');
    TextMessageEngine* messages = organisation.engine.textMessageEngine();
    TextMessageDao* cache = organisation.storage->textMessageDao();

    const auto throughEngine = [&] {
        messages->createTextMessage(1, CommonRoomId, 0, TextMessageType::Regular, TextMarkupType::TextPlain,
                                    text, {});
    };
    const auto throughCache = [&] {
        const qint64 now = QDateTime::currentMSecsSinceEpoch();
        TextMessageProperties properties;
        properties.m_textMessageReadTimestamps.insert(1, now);
        cache->insertTextMessage(TextMessage::of(cache->nextTextMessageId(), 1, CommonRoomId, 0,
                                                 TextMessageType::Regular, TextMarkupType::TextPlain, text,
                                                 properties, now, now));
    };
    report("a message among 1,000 members / the same through the cache",
           timeBoth(throughEngine, throughCache), atMost(1.5));
}

FIGURE(engine, usersToRoomsChart)
{
    const Organisation organisation(10'000);
    UsersToRoomsCharts* charts = organisation.engine.usersToRoomsCharts();
    const UsersToRoomsChart chart = charts->chartOf(1);
    const QByteArray checksum = chart.checksum();
    charts->keepChecksum(1, charts->versionOf(1), checksum);

    const auto build = [&] { keep(UsersToRoomsChartBuilder(1, &organisation.engine).buildMasterChart()); };
    const auto askAgain = [&] { keep(charts->chartOf(1)); };
    const auto copy = [&] { copyContents(chart); };
    report("chart of 10,000 users: first request / copying its contents", timeBoth(build, copy));
    report("second request / copying its contents", timeBoth(askAgain, copy), atMost(1));
    report("second request / sharing its contents",
           timeBoth(askAgain, [&] { keep(UsersToRoomsChart(chart)); }));
    report("is the client's copy current? / hashing the chart",
           timeBoth([&] { keep(charts->isKnownToBeCurrent(1, checksum)); }, [&] { keep(chart.checksum()); }));
}

FIGURE(engine, memoryOfKeptCharts)
{
    constexpr qint64 AskerCount = 1'000;
    const Organisation organisation(10'000);
    UsersToRoomsCharts* charts = organisation.engine.usersToRoomsCharts();
    charts->chartOf(1); // fills the caches of the storage

    const double start = heapMegabytes();
    charts->chartOf(2);
    const double ofOneChart = heapMegabytes() - start;
    for (qint64 userId = 3; userId <= AskerCount; ++userId)
        charts->chartOf(userId);
    report("kept after 1,000 of 10,000 users asked / a chart for each", heapMegabytes() - start,
           ofOneChart * AskerCount, "MB", atMost(0.1));
}
