// The real program under violence: killed in the middle of its work, and beset by bad clients.
#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/Sessions.h"
#include "client_server_protocol/messages/Synchronisation.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "support/Sanitizers.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/client/BadFrames.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"
#include "support/storage/Entities.h"

#include <QRandomGenerator>
#include <QThread>
#include <QtEndian>

using namespace client_server_protocol;
using namespace testing;

namespace {

constexpr qint64 MiB = 1024 * 1024;

CreateTextMessageRequest messageTo(const Room& room, const QString& text)
{
    return CreateTextMessageRequest(Request::nextRequestId(), room.m_roomId, /*parentTextMessageId=*/0,
                                    TextMessageType::Regular, TextMarkupType::TextPlain, text,
                                    TextMessageProperties().toByteArray());
}

struct Endurance : Test
{
    Endurance()
    {
        // The address sanitizer would keep 256 MiB of freed memory, which is not the server's doing.
        qputenv("ASAN_OPTIONS", qgetenv("ASAN_OPTIONS") + ":quarantine_size_mb=8");

        const std::unique_ptr<Storage> storage = data.open();
        ann = addUser(storage.get(), "ann");
        bob = addUser(storage.get(), "bob");
        eve = addUser(storage.get(), "eve");
        room = addRoom(storage.get(), {ann, bob});
        evesLongMessage = addMessage(storage.get(), eve, addRoom(storage.get(), {eve}), QString(MiB, 'x'));
    }

    void start() { server.emplace(data.folder(), sslArgs); }

    TestClient& connect() { return clients.emplace_back(server->port()); }

    TestClient& logIn(const User& user)
    {
        TestClient& client = connect();
        client.handshake(Compression::Forbidden);
        const LoginResponse response =
            client.ask<LoginRequest>(user.m_userName, user.m_userName, ClientType::Windows, "", false);
        EXPECT_EQ(response.status(), LoginResponseStatus::Success);
        return client;
    }

    QSet<QString> storedRows() const
    {
        const QStringList rows = data.query("SELECT TEXT_MESSAGE_ID, TEXT_MESSAGE_TEXT FROM TEXT_MESSAGE");
        return QSet(rows.begin(), rows.end());
    }

    TemporaryDatabase data;
    const SslArgs sslArgs = writeTestCertificate(data.folder());
    User ann, bob, eve;
    Room room;
    TextMessage evesLongMessage;
    std::optional<ServerProgram> server;
    std::deque<TestClient> clients;
};

// Keeps several messages in flight on each client, and notes what the server says of them, as rows of ids and
// texts.
struct Writers
{
    Writers(std::deque<TestClient>& clients, const Room& room)
    {
        constexpr int InFlightCount = 4;
        for (TestClient& client : clients) {
            const auto writeNext = [&client, room] {
                const qint32 id = Request::nextRequestId();
                client.send(CreateTextMessageRequest(id, room.m_roomId, 0, TextMessageType::Regular,
                                                     TextMarkupType::TextPlain, textOf(id), QByteArray()));
            };
            client.setMessageHandler([this, writeNext](const NetworkMessage& message) {
                if (const auto* event = message.as<TextMessageCreatedEvent>())
                    note(event->textMessage().m_textMessageId, event->textMessage().m_text);
                if (const auto* response = message.as<CreateTextMessageResponse>()) {
                    if (response->error().hasError())
                        ++failureCount;
                    else
                        note(response->createdTextMessageId(), textOf(response->requestId()));
                    writeNext();
                }
                return true;
            });
            for (int i = 0; i < InFlightCount; ++i)
                writeNext();
        }
    }

    static QString textOf(qint32 requestId) { return QString::number(requestId).leftJustified(500, '.'); }
    void note(qint64 id, const QString& text) { promisedRows.insert(QString::number(id) + '|' + text); }

    QSet<QString> promisedRows;
    int failureCount = 0;
};

// An id that is given out twice shows as a promised row that is missing.
TEST_F(Endurance, aKillUnderLoadLosesNothingThatWasAnsweredOrAnnounced)
{
    const int roundCount = qMax(4, qEnvironmentVariableIntValue("TARNEL_KILL_ROUNDS"));
    QSet<QString> promisedRows;
    for (int round = 0; round < roundCount; ++round) {
        // It must get over the lock file and a half-written transaction by itself.
        start();
        for (const User& user : {ann, bob, ann, bob})
            logIn(user);
        Writers writers(clients, room);
        const int lastCount = QRandomGenerator::global()->bounded(1, 200);
        ASSERT_TRUE(waitUntil([&] { return writers.promisedRows.size() >= lastCount; }));
        QThread::usleep(QRandomGenerator::global()->bounded(3000)); // anywhere in its next commit
        server.reset();                                             // with SIGKILL

        for (TestClient& client : clients)
            ASSERT_TRUE(client.waitUntilClosed());
        clients.clear();
        EXPECT_EQ(writers.failureCount, 0);
        promisedRows += writers.promisedRows;
    }
    RecordProperty("promisedMessages", int(promisedRows.size()));
    EXPECT_THAT(promisedRows - storedRows(), IsEmpty());
    EXPECT_TRUE(data.isIntact());
}

TEST_F(Endurance, aDatabaseThatCannotGrowPromisesNothingThatItHasNotStored)
{
    start();
    for (const User& user : {ann, bob, ann, bob})
        logIn(user);

    // The journal fits, so every statement succeeds, and the commit fails.
    server->limitFileSize(QFile(data.path()).size() + 64 * 1024);
    Writers writers(clients, room);
    ASSERT_TRUE(waitUntil([&] { return writers.failureCount > 200; }));
    EXPECT_TRUE(server->errorOutput().contains("; COMMIT"));

    server->limitFileSize(std::nullopt);
    const qsizetype countWhenFull = writers.promisedRows.size();
    ASSERT_TRUE(waitUntil([&] { return writers.promisedRows.size() > countWhenFull + 100; }));
    server.reset();
    clients.clear();
    EXPECT_THAT(writers.promisedRows - storedRows(), IsEmpty());
}

// An attack begins, and gives the condition that says that the server has dealt with all of it.
using IsOver = std::function<bool()>;

// Repeats the bytes as fast as the server takes them, and then pings. It waits for the encryption, since a
// socket that is still connecting shows no backlog and would take them all at once.
IsOver pour(TestClient& stranger, const QByteArray& bytes, int count)
{
    return [&stranger, bytes, count]() mutable {
        const QSslSocket& socket = stranger.socket();
        while (count > 0 && socket.isEncrypted() && !stranger.isClosed()
               && socket.bytesToWrite() + socket.encryptedBytesToWrite() < 8 * MiB) {
            stranger.sendRaw(bytes);
            if (--count == 0)
                stranger.send(TcpPingRequest(1, 0, 0));
        }
        return !stranger.inbox().empty() && stranger.inbox().back()->type() == TcpPingResponse::Type;
    };
}

IsOver garbage(Endurance& scene)
{
    TestClient& stranger = scene.connect();
    stranger.handshake();
    return [&stranger, goOn = pour(stranger, QByteArray(MiB, 'x'), 1'000)] {
        return goOn() || stranger.isClosed();
    };
}

IsOver impossibleLengths(Endurance& scene)
{
    return pour(scene.connect(), frameHeader(INT_MAX) + frameHeader(-1), 20'000);
}

// Each of the largest size, and none with a message in it.
IsOver endlessFrames(Endurance& scene)
{
    return pour(scene.connect(), DataFrame(QByteArray(DataFrame::MaxPayloadSize, 'x')).toByteArray(), 16);
}

// It claims to unpack to one byte.
IsOver decompressionBombs(Endurance& scene)
{
    QByteArray packed = qCompress(QByteArray(256 * MiB, 0), /*compressionLevel=*/1);
    qToBigEndian(quint32(1), packed.data());
    return pour(scene.connect(), compressedPingFrame(packed), 5);
}

// His requests wait for the answers that he does not take, until the server has had enough of him.
IsOver neverReading(Endurance& scene)
{
    TestClient& witness = scene.logIn(scene.eve);
    TestClient& deaf = scene.logIn(scene.eve);
    deaf.stopReading();
    const TextMessagesRequest request(1, PackedIdSet{scene.evesLongMessage.m_textMessageId});
    deaf.sendRaw(TestClient::frameOf(request).repeated(300));
    return [&witness] {
        witness.catchUp();
        return !witness.takeAll<UserSessionDeletedEvent>().isEmpty();
    };
}

// The one behind them is served only after they have been accepted.
IsOver silentConnections(Endurance& scene)
{
    const auto sockets = std::make_shared<std::array<QTcpSocket, 500>>();
    for (QTcpSocket& socket : *sockets)
        socket.connectToHost(QHostAddress::LocalHost, scene.server->port());
    return [sockets, isOver = pour(scene.connect(), QByteArray(), 1)] { return isOver(); };
}

IsOver pingFlood(Endurance& scene)
{
    constexpr int Count = 10'000;
    TestClient& stranger = scene.connect();
    stranger.sendRaw(TestClient::frameOf(TcpPingRequest(1, 0, 0)).repeated(Count));
    return [&stranger] { return stranger.inbox().size() == Count; };
}

struct Attack
{
    const char* name;
    IsOver (*begin)(Endurance&);
    qint64 maxGrowthInMiB;
};

const Attack attacks[] = {
    {"garbage", garbage, 32},
    {"impossibleLengths", impossibleLengths, 32},
    {"endlessFrames", endlessFrames, 96},
    {"decompressionBombs", decompressionBombs, 192},
    {"neverReading", neverReading, 128},
    {"silentConnections", silentConnections, 32},
    {"pingFlood", pingFlood, 32},
};

// Its bookkeeping grows with all that is allocated, so also with how long the others happen to talk.
constexpr qint64 SanitizerShareInMiB = IsSanitized ? 64 : 0;

struct Siege : Endurance, WithParamInterface<Attack>
{
};

TEST_P(Siege, leavesOthersTalkingAndMemoryBounded)
{
    start();
    TestClient& anns = logIn(ann);
    TestClient& bobs = logIn(bob);
    const qint64 bytesBefore = server->residentBytes();

    const IsOver isOver = GetParam().begin(*this);
    const auto talkUntilOver = [&] {
        const bool wasOver = isOver();
        const qint64 id = anns.ask(messageTo(room, "Still there?")).createdTextMessageId();
        EXPECT_EQ(bobs.waitFor<TextMessageCreatedEvent>().textMessage().m_textMessageId, id);
        bobs.catchUp(); // a client that only listens is cut off for its silence
        return wasOver || anns.isClosed();
    };
    ASSERT_TRUE(waitUntil(talkUntilOver, /*timeoutMs=*/120'000));

    EXPECT_FALSE(anns.isClosed() || bobs.isClosed());
    EXPECT_LT((server->peakResidentBytes() - bytesBefore) / MiB,
              GetParam().maxGrowthInMiB + SanitizerShareInMiB);
}

INSTANTIATE_TEST_SUITE_P(Endurance, Siege, ValuesIn(attacks),
                         [](const auto& info) { return info.param.name; });

} // namespace
