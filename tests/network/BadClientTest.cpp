/*
 * Runs a real server against a client that sends damaged, endless or oversized data, refuses to
 * read or disappears, and checks what the server does about it. Most tests act through m_stranger
 * or further clients, and inspect the server through m_connection, the pool and the captured log.
 * Clients on the other worker threads are pinged during many tests and after each one, so a fault
 * that only slows the server also fails. Answers, ordinary events and video frames are treated
 * differently when a client does not read, and several tests depend on that.
 */
#include "PingServer.h"
#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Diagnostics.h"
#include "client_server_protocol/messages/ScreenSharing.h"
#include "common/LogBudget.h"
#include "common/RandomUtil.h"
#include "support/client/BadFrames.h"

#include <QPointer>
#include <QThread>

#include <unistd.h>

using namespace client_server_protocol;
using namespace testing;

namespace {

constexpr int MiB = 1024 * 1024;

// Whatever the stranger does, a neighbour on every worker thread must still be served.
class BadClient : public PingServer
{
protected:
    BadClient()
    {
        // One neighbour for each thread that the machine runs well at once. The log and the ping
        // count are cleared last, so that a test sees only what it causes itself.
        for (int i = 0; i < QThread::idealThreadCount(); ++i)
            connectionOf(m_neighbours.emplace_back(port()));
        m_connection = connectionOf(m_stranger);
        m_log.take();
        m_pingCount = 0;
    }

    // Runs after each test, so even one that never mentions the neighbours fails if they are no
    // longer served.
    void TearDown() override { expectNeighboursAreServed(); }

    void expectNeighboursAreServed()
    {
        for (TestClient& neighbour : m_neighbours)
            EXPECT_TRUE(isServed(neighbour));
    }

    // As after a request whose answer is made on another thread.
    void restAfterEachMessage()
    {
        const auto workAside = [](const NetworkMessage& message, TcpConnection* connection) {
            if (!message.as<ServerErrorEvent>())
                return;
            // The work ends as soon as it has begun, so the connection only passes through the
            // change of state.
            connection->beginWorkAside();
            connection->endWorkAside();
        };
        QObject::connect(m_pool.get(), &TcpConnectionPool::networkMessage, workAside);
    }

    TestClient m_stranger{port()};
    TcpConnection* m_connection = nullptr;
    // A deque does not move its elements when it grows at the end, so references to earlier
    // clients stay valid.
    std::deque<TestClient> m_neighbours;
};

QByteArray withWrongChecksum(QByteArray frame)
{
    // Changing the last byte is enough to part the content from its checksum. The frame must not
    // be empty.
    ++frame.back();
    return frame;
}

// What qCompress gives, with another length in front.
QByteArray announcing(quint32 length, QByteArray packed)
{
    // qCompress puts the unpacked length in front as four big-endian bytes. Only these are
    // replaced, and the packed data stays intact.
    qToBigEndian(length, packed.data());
    return packed;
}

TEST_F(BadClient, isHeardAgainRightBehindDamagedBytes)
{
    // This ping directly follows each kind of damage and must be answered, which shows that the
    // reader finds the next frame by itself. The five bytes of trash, for example, put it at index
    // 5.
    const QByteArray ping = TestClient::frameOf(TcpPingRequest(1, 0, 0));
    const std::pair<QByteArray, const char*> cases[] = {
        {"trash", "found at index 5"},
        {QByteArray(MiB, 'x'), "found at index"},
        {frameHeader(-1), "Invalid dataLength:  -1"},
        {frameHeader(DataFrame::MaxPayloadSize + 1), "Invalid dataLength:  8388609"},
        {withWrongChecksum(ping) + withWrongChecksum(ping), "Wrong checksum:"},
        {DataFrame(QByteArray()).toByteArray(), "Cannot create NetworkMessage from DataFrame."},
        {DataFrame("no message").toByteArray(), "Cannot create NetworkMessage from DataFrame."},
    };
    for (const auto& [damage, complaint] : cases) {
        m_stranger.sendRaw(damage + ping);
        m_stranger.waitFor<TcpPingResponse>();
        EXPECT_TRUE(m_log.contains(complaint)) << complaint;
        m_log.take();
    }
}

TEST_F(BadClient, isCutOffForBytesThatDoNotDecrypt)
{
    for (const bool saysGoodBye : {false, true}) {
        TestClient client(port());
        ASSERT_TRUE(isServed(client));
        QTcpSocket beneath;
        // The duplicate keeps the TCP connection open when the client's own socket is aborted
        // below. Bytes can then be written beneath the encryption.
        ASSERT_TRUE(beneath.setSocketDescriptor(dup(int(client.socket().socketDescriptor()))));
        if (saysGoodBye)
            client.socket().disconnectFromHost();
        client.socket().abort();

        // Piece by piece, so that some of it comes later than the good-bye.
        EXPECT_TRUE(waitUntil([&] {
            if (beneath.state() != QAbstractSocket::ConnectedState)
                return true;
            // A well-formed TLS record header announcing 0x20 = 32 bytes, followed by 32 that no
            // key has encrypted.
            beneath.write(hex("17 0303 0020") + QByteArray(32, 'x'));
            return false;
        })) << saysGoodBye;
    }
}

TEST_F(BadClient, isCutOffForEndlessGarbage)
{
    m_stranger.sendRaw(QByteArray(FrameReader::MaxGarbageSize + MiB, 'x'));
    expectNeighboursAreServed();

    EXPECT_TRUE(m_stranger.waitUntilClosed());
    // A single warning, although the garbage arrives in many pieces.
    EXPECT_THAT(m_log.take(QtWarningMsg), SizeIs(1));
}

TEST_F(BadClient, cannotFloodTheLog)
{
    // Three different faults, repeated to 15,000, so the limit must count all kinds together.
    const QByteArray faults = DataFrame("no message").toByteArray() + frameHeader(-1)
                              + withWrongChecksum(DataFrame("damaged").toByteArray());
    m_stranger.sendRaw(faults.repeated(5'000));

    EXPECT_TRUE(isServed(m_stranger));
    EXPECT_TRUE(m_log.contains("Too many log lines"));
    // The allowed lines plus the one that says there were too many.
    EXPECT_EQ(m_log.take().size(), LogBudget::LinesPerMinute + 1);

    // A neighbour's fault is still logged, so the stranger has used up only its own budget.
    m_neighbours.front().sendRaw(frameHeader(-7));
    EXPECT_TRUE(waitUntil([&] { return m_log.contains("Invalid dataLength:  -7"); }));
}

TEST_F(BadClient, delaysNobodyWithDecompressionBombsWhateverTheyAnnounce)
{
    const QByteArray bomb = qCompress(QByteArray(60 * MiB, 0));
    std::deque<TestClient> bombers;
    // Half of the bombs announce their true size and half only 16 bytes, so neither trusting nor
    // doubting the length is enough to pass.
    for (int i = 0; i < 6; ++i)
        bombers.emplace_back(port()).sendRaw(
            compressedPingFrame(i % 2 ? announcing(16, bomb) : bomb).repeated(200));
    // The first refusal shows that unpacking has begun. Without this wait the pings might be over
    // before any bomb gets in their way.
    ASSERT_TRUE(waitUntil([&] { return m_log.contains("Cannot create NetworkMessage from DataFrame."); }));
    m_log.take();

    // On the worker thread each of these pings would have to wait for a bomb, and on the threads for heavy
    // messages so would each of the texts.
    constexpr int RoundCount = 50;
    const ServerErrorEvent text(RandomUtil::randomByteArray(10'000).toHex());
    for (int i = 0; i < RoundCount; ++i) {
        m_neighbours.front().send(text, Compression::Allowed);
        expectNeighboursAreServed();
    }
    EXPECT_THAT(m_otherMessages, SizeIs(RoundCount));
    // Fewer than 25 bombs may finish during 50 rounds. If each round had to wait for a bomb, there
    // would be at least 50.
    EXPECT_LT(m_log.take().count("Cannot create NetworkMessage from DataFrame."), RoundCount / 2);
}

// Some libraries take the length for a hint.
TEST_F(BadClient, isHeardEvenIfItsPackedMessagesAreLongerThanTheyAnnounce)
{
    for (const int size : {300, 100'000, 3'000'000}) {
        const QByteArray message = ServerErrorEvent(QString(size, 'x')).toByteArray(Compression::Allowed);
        // The first four bytes of the message stay, and only the length behind them is replaced.
        // Three sizes with three lengths make the nine messages expected below.
        for (const quint32 announced : {0, 200, 200'000})
            m_stranger.sendRaw(
                DataFrame(message.first(4) + announcing(announced, message.sliced(4))).toByteArray());
    }
    EXPECT_TRUE(isServed(m_stranger));
    EXPECT_THAT(m_otherMessages, SizeIs(9));
}

TEST_F(BadClient, withAFloodOfRequestsGetsAllAnswersInOrder)
{
    constexpr int Count = 10'000;
    for (int id = 0; id < Count; ++id)
        m_stranger.send(TcpPingRequest(id, 0, 0));
    // The neighbours must get their turn while the flood is still being worked off, so this comes
    // before any answer is awaited.
    expectNeighboursAreServed();

    for (int id = 0; id < Count; ++id)
        ASSERT_EQ(m_stranger.waitFor<TcpPingResponse>().requestId(), id);
}

TEST_F(BadClient, isNotReadFasterThanTheMainThreadAnswers)
{
    constexpr int Count = 600;
    m_stranger.sendRaw(TestClient::frameOf(ServerErrorEvent(QString(100'000, 'x'))).repeated(Count));

    // Writes without running the event loop, so the main thread takes nothing.
    while (m_stranger.socket().waitForBytesWritten(300)) {
    }
    // The loop ends once nothing has been written for 300 ms. That over 10 MiB are left then shows
    // that the server has stopped reading instead of storing it all.
    EXPECT_GT(m_stranger.socket().encryptedBytesToWrite(), 10 * MiB);

    EXPECT_TRUE(isServed(m_stranger));
    // Once the event loop runs again, all messages arrive: reading was paused and nothing dropped.
    EXPECT_EQ(m_otherMessages.size(), size_t(Count));
}

TEST_F(BadClient, thatNeverReadsLosesWhatExceedsItsBacklog)
{
    m_stranger.stopReading();
    const OutgoingMessage large = ServerErrorEvent(QString(4 * MiB, 'x'));
    large.frame(Compression::Forbidden); // or it would still be in the making when the client reads again
    // Thirty events of 4 MiB are 120 MiB, far more than the backlog takes. The rest is dropped,
    // but the connection stays.
    for (int i = 0; i < 30; ++i) {
        m_connection->sendToClient(large);
        expectNeighboursAreServed();
    }
    EXPECT_TRUE(m_log.contains("Unable to send networkMessage to client because m_outBuffer is full."));

    // The system's own buffers take a few more than the nine that fit into the backlog.
    m_stranger.resumeReading();
    EXPECT_THAT(m_stranger.takeAll<ServerErrorEvent>().size(), AllOf(Ge(9), Le(15)));
}

TEST_F(BadClient, thatFallsBehindAVideoStillGetsOtherEvents)
{
    m_stranger.stopReading();
    const OutgoingMessage picture = ScreenVideoFrameEvent(1, 2, QByteArray(MiB, 'x'));
    const OutgoingMessage news = ServerErrorEvent(QString(4 * MiB, 'x'));
    news.frame(Compression::Forbidden); // or it would still be in the making when the client reads again
    // The pictures come to 70 MiB, while nine events of 4 MiB, or 36 MiB, already fill the
    // backlog. The news gets through only if pictures do not use up its room.
    for (int i = 0; i < 70; ++i)
        m_connection->sendToClient(picture);
    m_connection->sendToClient(news);
    expectNeighboursAreServed();

    m_stranger.resumeReading();
    EXPECT_FALSE(m_stranger.waitFor<ServerErrorEvent>().isNull());
}

TEST_F(BadClient, thatReadsLateStillGetsEveryAnswer)
{
    constexpr int Count = 30;
    // Answers, unlike events, must not be dropped. Thirty of 4 MiB would exceed the backlog, so
    // the server has to leave requests waiting instead.
    const OutgoingMessage answer = ServerCrashReportsResponse(1, QStringList(QString(4 * MiB, 'x')));
    const auto answerAtOnce = [&](const NetworkMessage& message, TcpConnection* connection) {
        if (message.as<ServerErrorEvent>())
            connection->sendToClient(answer);
    };
    QObject::connect(m_pool.get(), &TcpConnectionPool::networkMessage, answerAtOnce);

    m_stranger.stopReading();
    for (int i = 0; i < Count; ++i)
        m_stranger.send(ServerErrorEvent("request"));
    ASSERT_TRUE(waitUntil([&] { return !m_otherMessages.empty(); }));
    // Gives the server many turns in which it could wrongly take further requests. Some must still
    // be waiting afterwards.
    for (int i = 0; i < Count; ++i)
        expectNeighboursAreServed();
    EXPECT_LT(m_otherMessages.size(), size_t(Count));

    m_stranger.resumeReading();
    for (int i = 0; i < Count; ++i)
        ASSERT_FALSE(m_stranger.waitFor<ServerCrashReportsResponse>().isNull()) << i;
}

TEST_F(BadClient, isStillHeardWhileMerelyEventsWaitForIt)
{
    restAfterEachMessage();
    m_stranger.stopReading();
    // Six events are 24 MiB and fit into the backlog. Unread events must not hold back requests as
    // unread answers do.
    for (int i = 0; i < 6; ++i)
        m_connection->sendToClient(ServerErrorEvent(QString(4 * MiB, 'x')));

    for (int i = 0; i < 5; ++i)
        m_stranger.send(ServerErrorEvent("leave"));
    EXPECT_TRUE(waitUntil([&] { return m_otherMessages.size() == 5; }));
}

TEST_F(BadClient, thatSendsButNeverReadsIsCutOff)
{
    const OutgoingMessage news = ServerErrorEvent(QString(4 * MiB, 'x'));
    news.frame(Compression::Forbidden); // while that is made, on a busy machine, the client would be silent
    m_pool->setTimeouts({.pingMs = 3'000});
    TestClient deaf(port());
    // Turns null when the connection is destroyed, which is how the test notices the end.
    const QPointer connection(connectionOf(deaf));
    deaf.stopReading();
    for (int i = 0; i < 6; ++i)
        connection->sendToClient(news);

    EXPECT_TRUE(waitUntil([&] {
        // The client keeps sending while it waits, so it cannot be cut off for silence, only for
        // not reading.
        deaf.send(TcpPingRequest(1, 0, 0));
        return !connection;
    }));
    EXPECT_TRUE(m_log.contains("The client has stopped reading"));
}

// However much the system has taken of the first answer that he does not read.
TEST_F(BadClient, whoseRequestsWaitForItsReadingIsCutOff)
{
    m_pool->setTimeouts({.pingMs = 3'000});
    const OutgoingMessage answer = ServerCrashReportsResponse(1, QStringList(QString(MiB, 'x')));
    const auto answerAtOnce = [&](const NetworkMessage& message, TcpConnection* sender) {
        if (message.as<ServerErrorEvent>())
            sender->sendToClient(answer);
    };
    QObject::connect(m_pool.get(), &TcpConnectionPool::networkMessage, answerAtOnce);

    const int countBefore = m_pool->connectionCount();
    std::deque<TestClient> deaf;
    // Each client first gets a different amount of unread data, from nothing to 7/8 MiB in steps
    // of 128 KiB. The point where the system's buffers are full thus falls at different places in
    // an answer.
    for (int eighths = 0; eighths < 8; ++eighths) {
        TcpConnection* connection = connectionOf(deaf.emplace_back(port()));
        deaf.back().stopReading();
        connection->sendToClient(ServerErrorEvent(QString(eighths * MiB / 8, 'x')));
        deaf.back().sendRaw(TestClient::frameOf(ServerErrorEvent("request")).repeated(300));
    }
    EXPECT_TRUE(waitUntil([&] { return m_pool->connectionCount() == countBefore; }));
}

TEST_F(BadClient, cannotHoldMuchMemoryWithoutLoggingInHoweverOftenItConnects)
{
    m_pool->setStrangerMemoryLimit(3 * MiB);
    // Announces 8 MiB but brings only one, so the server has to hold that part and wait for the
    // rest.
    const QByteArray unfinishedFrame = frameHeader(8 * MiB) + QByteArray(MiB, 'x');
    std::deque<TestClient> crowd;
    for (int i = 0; i < 10; ++i)
        crowd.emplace_back(port()).sendRaw(unfinishedFrame);
    // Each client holds 1 MiB and a header, so three already exceed 3 MiB. At most two of the ten
    // can stay.
    EXPECT_TRUE(waitUntil([&] { return std::ranges::count_if(crowd, &TestClient::isClosed) >= 8; }));

    // With nothing left at all, a newcomer is served, and may send anything once he has logged in.
    m_pool->setStrangerMemoryLimit(0);
    TestClient newcomer(port());
    // With a session the client no longer counts as a stranger, so its 5 MiB pass in spite of the
    // limit of 0.
    connectionOf(newcomer)->setUserSessionId("session");
    newcomer.send(ServerErrorEvent(QString(5 * MiB, 'x')));
    EXPECT_TRUE(isServed(newcomer));
}

TEST_F(BadClient, isChargedForWhatItsMessagesUnpackToAndForAnswersThatItDoesNotRead)
{
    m_pool->setStrangerMemoryLimit(10 * MiB);
    TestClient packer(port());
    // The repeated letter packs into very little, so only counting the unpacked 20 MiB exceeds the
    // limit of 10.
    packer.send(ServerErrorEvent(QString(20 * MiB, 'x')), Compression::Allowed);
    EXPECT_TRUE(packer.waitUntilClosed());
    EXPECT_TRUE(m_log.contains("Too much data of clients that have not logged in"));
    EXPECT_THAT(m_otherMessages, IsEmpty());

    const QPointer connection(m_connection);
    m_stranger.stopReading();
    const OutgoingMessage large = ServerErrorEvent(QString(4 * MiB, 'x'));
    // These 32 MiB would fit into the backlog. It is the limit for strangers that closes this
    // connection.
    for (int i = 0; i < 8; ++i)
        connection->sendToClient(large);
    EXPECT_TRUE(waitUntil([&] { return !connection; }));
}

TEST_F(BadClient, givesItsMemoryBackWithEachMessageAndWhenItLeaves)
{
    m_pool->setStrangerMemoryLimit(3 * MiB);
    const int countBefore = m_pool->connectionCount();
    // Each visitor brings 1 MiB in a finished message and 1 MiB in an unfinished one. That fits
    // once, but five visits make 10 MiB, so a limit of 3 holds only if both parts are given back.
    for (int i = 0; i < 5; ++i) {
        TestClient visitor(port());
        visitor.send(ServerErrorEvent(QString(MiB, 'x')));
        ASSERT_TRUE(isServed(visitor));
        visitor.sendRaw(frameHeader(8 * MiB) + QByteArray(MiB, 'x'));
        visitor.close();
        // Waits until the connection is really gone, as the next visitor needs the memory that
        // this one held.
        ASSERT_TRUE(waitUntil([&] { return m_log.contains("Destroyed;"); }));
        EXPECT_THAT(m_log.take(QtWarningMsg), IsEmpty());
    }
    EXPECT_EQ(m_pool->connectionCount(), countBefore);
}

TEST_F(BadClient, thatNeverReadsIsNotWaitedForWhenItsConnectionIsClosed)
{
    m_pool->setTimeouts({.endingMs = 100});
    TestClient deaf(port());
    TcpConnection* connection = connectionOf(deaf);
    deaf.stopReading();
    for (int i = 0; i < 8; ++i)
        connection->sendToClient(ServerErrorEvent(QString(4 * MiB, 'x')));
    // Deleted with up to 32 MiB still unsent. The ending must give up after its 100 ms, since this
    // client will never take them.
    delete connection;

    EXPECT_TRUE(waitUntil([&] { return m_log.contains("Destroyed;"); }));
}

TEST_F(BadClient, isNotSentAFrameThatItWouldRefuse)
{
    // The text alone has the largest allowed size, so with anything around it the frame is too
    // long. It is dropped on the server's side and the connection remains usable.
    m_connection->sendToClient(ServerErrorEvent(QString(DataFrame::MaxPayloadSize, 'x')));

    EXPECT_TRUE(isServed(m_stranger));
    EXPECT_LT(m_stranger.bytesReceived(), 1'000);
    EXPECT_TRUE(m_log.contains("exceeds the frame limit"));
}

TEST_F(BadClient, thatFallsSilentInAFrameIsCutOffWhileOneThatTalksStays)
{
    m_pool->setTimeouts({.pingMs = 1'000});
    TestClient talking(port());
    connectionOf(talking);
    TestClient silent(port());
    // Only 14 of the 1,000 announced bytes follow, so the frame stays open.
    silent.sendRaw(frameHeader(1'000) + "never finished");

    // Each turn also pings through the other client, which keeps it from falling silent. The wait
    // ends as well if that one is no longer served, and the last check then fails.
    EXPECT_TRUE(waitUntil([&] { return !isServed(talking) || silent.isClosed(); }));

    EXPECT_TRUE(m_log.contains("Ping timeout; timeout:"));
    EXPECT_TRUE(isServed(talking));
}

// Stops the thread that sends it.
struct SleepingPill : DataSyncRequiredEvent
{
    explicit SleepingPill(std::atomic<bool>* isAsleep)
        : DataSyncRequiredEvent(/*isNull=*/false),
          m_isAsleep(isAsleep)
    {
    }
    // The copy points to the same flag, so the test sees the sleep whichever copy is written.
    std::unique_ptr<NetworkMessage> clone() const override { return std::make_unique<SleepingPill>(*this); }
    void writeFields(FieldWriter&) const override
    {
        *m_isAsleep = true;
        // Three times the ping timeout set in the test below. The flag is raised first, or the
        // test would learn of the sleep only when it is over.
        QThread::sleep(3);
    }

    // Set on the thread that writes the message and read on the test's thread, so it must be
    // atomic. It belongs to the test and has to outlive the message.
    std::atomic<bool>* m_isAsleep;
};

TEST_F(BadClient, isNotTakenForSilentBecauseTheServerSlept)
{
    m_pool->setTimeouts({.pingMs = 1'000});
    TestClient talking(port());
    std::atomic<bool> isAsleep = false;
    connectionOf(talking)->sendToClient(SleepingPill(&isAsleep));
    // The ping below must be sent during the sleep. It then stays unread for longer than the
    // timeout, although the client was not silent.
    ASSERT_TRUE(waitUntil([&] { return isAsleep.load(); }));

    EXPECT_TRUE(isServed(talking));
}

TEST_F(BadClient, thatLeavesAtOnceLeavesNothingBehind)
{
    const int countBefore = m_pool->connectionCount();
    int createdCount = 0;
    QObject::connect(m_pool.get(), &TcpConnectionPool::connectionCreated, [&] { ++createdCount; });

    std::deque<TestClient> clients;
    for (int i = 0; i < 100; ++i) {
        TestClient& client = clients.emplace_back(port());
        ASSERT_TRUE(client.waitUntilConnected());
        // Only the beginning of a frame, so each connection ends with something half read.
        client.sendRaw(DataFrame::DataFrameSignature);
        client.close();
    }

    // The number of connections alone could be back at its old value before the server has noticed
    // any client, so the 100 created ones are counted as well.
    EXPECT_TRUE(waitUntil([&] { return createdCount == 100 && m_pool->connectionCount() == countBefore; }));
}

} // namespace
