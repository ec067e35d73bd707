// The real server makes a million messages of test data while a client pings it.
#include "Figure.h"
#include "client_server_protocol/messages/Pings.h"
#include "common/files/FileUtil.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/users/UserEngine.h"
#include "storage_cache/StorageCache.h"
#include "support/LogCapture.h"
#include "support/Wait.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"
#include "support/storage/Entities.h"

#include <ctime>

namespace {

constexpr int RoomCount = 100;
constexpr int MembersPerRoom = 20;
constexpr int MessagesPerRoom = 10'000;
// 100 rooms with 10,000 messages each make 1,000,000. The same constants go into the server's
// configuration, so both sides do the same amount of work.
constexpr int MessageCount = RoomCount * MessagesPerRoom;

// Without a server around it, and with one commit at the end.
double secondsOfEngineAlone()
{
    const LogCapture quiet;
    const TemporaryDatabase database;
    // The engine takes ownership, and the plain pointer stays behind for the commit at the end.
    Storage* storage = new StorageCache(database.open());
    const Engine engine{std::unique_ptr<Storage>(storage)};
    for (int userId = 1; userId <= MembersPerRoom; ++userId)
        engine.userEngine()->createUser(makeUser(userId, QString("user%1").arg(userId)));

    return secondsOf([&] {
        for (int roomId = 1; roomId <= RoomCount; ++roomId) {
            UserToRoomRelationSet members;
            for (int userId = 1; userId <= MembersPerRoom; ++userId)
                members.insert(makeMembership(userId, roomId));
            engine.roomEngine()->createRoom(makeRoom(roomId), members);
            for (int i = 0; i < MessagesPerRoom; ++i) {
                // The members write in turn: message 0 is by user 1, message 19 by user 20, and
                // message 20 by user 1 again.
                engine.textMessageEngine()->createTextMessage(
                    i % MembersPerRoom + 1, roomId, /*parentTextMessageId=*/0, TextMessageType::Regular,
                    TextMarkupType::TextPlain, "Message " + QString::number(i + 1), {});
            }
        }
        // Inside the timed part, so that writing to the disk counts as well.
        storage->commit();
    });
}

} // namespace

FIGURE(app, testData)
{
    const TemporaryDatabase data;
    const QString path = data.folder() + "/test-data.json";
    const QString config = R"({"password": "x", "users": %1, "publicRooms": %2, "messagesPerRoom": %3})";
    if (!FileUtil::writeAll(path, config.arg(MembersPerRoom).arg(RoomCount).arg(MessagesPerRoom).toUtf8()))
        qFatal("Cannot write the configuration.");

    double longestPingSeconds = 0;
    double cpuSeconds = 0;
    const double seconds = secondsOf([&] {
        // Started within the timed part, so the server's start is included in its seconds.
        ServerProgram server(data.folder(), writeTestCertificate(data.folder()),
                             {"--test-data-filler-config", path});
        TestClient client(server.port());
        client.handshake();
        // The pings follow one another without a pause, so a stretch in which the server does not
        // get round to answering shows up as one long round trip.
        while (!server.output().contains("Test data generated.")) {
            // A server that has given up would not print the awaited line, and the loop would go
            // on for ever.
            if (client.isClosed() || server.errorOutput().contains("has failed"))
                qFatal("The server has given up.");
            longestPingSeconds = std::max(longestPingSeconds, secondsOf([&] { client.catchUp(); }));
        }
        // Has to be read while the server object still exists; it ends with this block.
        cpuSeconds = server.mainThreadCpuSeconds();
    });
    // std::clock() counts the processor time of this process, so the baseline also includes
    // opening the database and creating the users.
    const std::clock_t baselineStart = std::clock();
    const double baselineSeconds = secondsOfEngineAlone();
    const double baselineCpuSeconds = double(std::clock() - baselineStart) / CLOCKS_PER_SEC;

    // If the server took 20 seconds, its rate would be 1,000,000 / 20 = 50,000 messages a second;
    // it has to reach half the engine's rate.
    report("a million messages of test data / the engine alone", MessageCount / seconds,
           MessageCount / baselineSeconds, "/s", atLeast(0.5));
    report("the same for each second of processor time, without the waits for the disk",
           MessageCount / cpuSeconds, MessageCount / baselineCpuSeconds, "/s", atLeast(0.5));
    report("the longest ping meanwhile / a slice of the work", longestPingSeconds * 1000, 50, "ms");
}
