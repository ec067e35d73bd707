#include "PingServer.h"
#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Diagnostics.h"
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "network/impl/RequestMemory.h"

#include <QThread>

#include <numeric>

using namespace client_server_protocol;
using namespace testing;

namespace {

constexpr int MiB = 1024 * 1024;

// Two requests of its members find room. They are answered when the test takes them out of the list.
class LargeRequests : public PingServer
{
protected:
    LargeRequests()
    {
        m_pool->setRequestMemoryLimit(5 * MiB);
        QObject::connect(m_pool.get(), &TcpConnectionPool::networkMessage,
                         [this](const NetworkMessage& message, TcpConnection* connection) {
                             if (message.as<ServerErrorEvent>())
                                 m_unanswered.push_back(connection->requestRoom());
                         });
    }

    TestClient& join()
    {
        TestClient& member = m_members.emplace_back(port());
        connectionOf(member)->setUserSessionId(QByteArray::number(qint64(m_members.size())));
        member.catchUp(); // or the connection's thread may still take him for a stranger
        return member;
    }

    bool getsThrough(size_t count)
    {
        return waitUntil([&] { return m_unanswered.size() == count; });
    }

    const ServerErrorEvent m_request{QString(2 * MiB, 'x')};
    std::deque<TestClient> m_members;
    std::deque<std::shared_ptr<void>> m_unanswered;
};

TEST_F(LargeRequests, waitUntilEarlierOnesAreAnsweredWhileSmallOnesPass)
{
    constexpr int Count = 6;
    TestClient& other = join();
    for (int i = 0; i < Count; ++i)
        join();
    for (int i = 1; i <= Count; ++i)
        m_members[i].send(m_request, i % 2 ? Compression::Allowed : Compression::Forbidden);
    ASSERT_TRUE(getsThrough(2));

    for (int i = 0; i < 100; ++i)
        ASSERT_TRUE(isServed(other));
    EXPECT_THAT(m_unanswered, SizeIs(2));

    for (int i = 2; i < Count; ++i) {
        m_unanswered.pop_front();
        ASSERT_TRUE(getsThrough(2)) << i;
    }
    for (TestClient& member : m_members)
        EXPECT_TRUE(isServed(member));
}

TEST_F(LargeRequests, doNotWaitForThoseThatMayTakeMinutes)
{
    QObject::connect(m_pool.get(), &TcpConnectionPool::networkMessage,
                     [this](const NetworkMessage& message, TcpConnection* connection) {
                         if (message.as<SetTextMessagesReadTimestampsRequest>())
                             m_unanswered.push_back(connection->requestRoom());
                     });
    QList<qint64> ids(2 * MiB / sizeof(qint64));
    std::iota(ids.begin(), ids.end(), 1);
    for (const Compression compression : {Compression::Allowed, Compression::Forbidden})
        join().send(SetTextMessagesReadTimestampsRequest(1, ids, {}), compression);
    ASSERT_TRUE(getsThrough(2));

    join().send(m_request);
    EXPECT_TRUE(getsThrough(3));
}

TEST_F(LargeRequests, takeNoRoomFromOthersWhileTheyArriveSlowly)
{
    const QByteArray frame = TestClient::frameOf(m_request);
    TestClient &slow = join(), &slower = join(), &quick = join();
    slow.sendRaw(frame.first(MiB));
    slower.sendRaw(frame.first(100));
    for (int i = 0; i < 100; ++i)
        ASSERT_TRUE(isServed(quick));
    quick.send(m_request);
    ASSERT_TRUE(getsThrough(1));

    slow.sendRaw(frame.sliced(MiB));
    slower.sendRaw(frame.sliced(100));
    EXPECT_TRUE(getsThrough(2));
    m_unanswered.clear();
    EXPECT_TRUE(getsThrough(1));
}

TEST_F(LargeRequests, takeNoRoomFromOthersWhileTheirSenderDoesNotReadHisAnswers)
{
    const OutgoingMessage answer = ServerCrashReportsResponse(1, QStringList(QString(6 * MiB, 'x')));
    const auto answerAtOnce = [&](const NetworkMessage& message, TcpConnection* connection) {
        if (message.as<DataSyncRequiredEvent>())
            connection->sendToClient(answer);
    };
    QObject::connect(m_pool.get(), &TcpConnectionPool::networkMessage, answerAtOnce);

    TestClient& other = join();
    std::deque<TestClient*> deaf{&join(), &join(), &join()};
    for (TestClient* client : deaf) {
        client->stopReading();
        for (int i = 0; i < 4; ++i)
            client->send(DataSyncRequiredEvent(/*isNull=*/false));
        client->send(m_request);
    }
    for (int i = 0; i < 100; ++i)
        ASSERT_TRUE(isServed(other));
    other.send(m_request);
    EXPECT_TRUE(getsThrough(1));

    for (TestClient* client : deaf)
        client->resumeReading();
    EXPECT_TRUE(getsThrough(2));
    m_unanswered.clear();
    EXPECT_TRUE(getsThrough(2));
}

// Only two of these answers find room in memory. The others lie on the disk.
TEST_F(LargeRequests, areAnsweredInFullHoweverLateTheirSendersRead)
{
    const auto textOf = [](const QByteArray& sessionId, int number) {
        return QString(2 * MiB, QChar('a' + sessionId.toInt() * 5 + number)) + sessionId;
    };
    QHash<QByteArray, int> counts;
    const auto answerAtOnce = [&](const NetworkMessage& message, TcpConnection* connection) {
        if (!message.as<DataSyncRequiredEvent>())
            return;
        const QByteArray id = connection->userSessionId();
        connection->sendToClient(
            OutgoingMessage(ServerCrashReportsResponse(1, QStringList(textOf(id, counts[id]++)))));
    };
    QObject::connect(m_pool.get(), &TcpConnectionPool::networkMessage, answerAtOnce);

    constexpr int AnswerCount = 4;
    std::deque<TestClient*> late{&join(), &join(), &join()};
    for (TestClient* client : late) {
        client->stopReading();
        for (int i = 0; i < AnswerCount; ++i)
            client->send(DataSyncRequiredEvent(/*isNull=*/false));
    }
    ASSERT_TRUE(waitUntil([&] { return counts.size() == 3 && std::ranges::min(counts) == AnswerCount; }));
    for (int i = 0; i < std::ssize(late); ++i) {
        late[i]->resumeReading();
        for (int number = 0; number < AnswerCount; ++number) {
            const auto answer = late[i]->waitFor<ServerCrashReportsResponse>();
            EXPECT_TRUE(answer.crashReports() == QStringList(textOf(QByteArray::number(i + 1), number)));
        }
    }
}

} // namespace

TEST(RequestMemory, hasRoomForALargeOneThoughSmallOnesKeepComing)
{
    RequestMemory memory(18 * MiB);
    std::deque<RequestMemory::Room> small;
    const auto askForSmall = [&] {
        memory.askForRoom(MiB, [&](const RequestMemory::Room& room) { small.push_back(room); });
    };
    for (int i = 0; i < 7; ++i)
        askForSmall();

    RequestMemory::Room large;
    memory.askForRoom(12 * MiB, [&](const RequestMemory::Room& room) { large = room; });
    EXPECT_TRUE(waitUntil([&] {
        askForSmall();
        if (!small.empty())
            small.pop_front();
        return large != nullptr;
    }));
    memory.close();
}
