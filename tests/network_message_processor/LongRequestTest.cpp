/*
 * Checks requests that cannot be answered until the messages of the rooms are loaded. The fixture
 * writes 20,000 messages while the server is stopped and restarts it, so that loading still lies
 * ahead when a test begins. The tests then ask over a connection or directly through the
 * NetworkMessageProcessor, and look at what happens in the gap: a second request, a requester that
 * goes away, an answer that must not come at once.
 */
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/Synchronisation.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "network/TcpConnectionPool.h"
#include "network_message_processor/NetworkMessageProcessor.h"
#include "server/TarnelServer.h"
#include "support/server/ServerFixture.h"
#include "tasks/LongWorkScheduler.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

// Ann's room holds more messages than are loaded in one pass.
class FirstSynchronisation : public ServerFixture
{
protected:
    FirstSynchronisation()
    {
        stop();
        // The 1s after the id are the author and the room, which relies on ann and her room being
        // the first ones stored. LIMIT is what ends the recursion, as it has no condition of its
        // own.
        database().query("WITH RECURSIVE IDS(ID) AS (SELECT 1 UNION ALL SELECT ID + 1 FROM IDS LIMIT 20000) "
                         "INSERT INTO TEXT_MESSAGE SELECT ID, 1, 1, 0, 0, 0, 'Hello', NULL, ID, ID FROM IDS");
        restart();
    }

    // Right after the server has taken the next request.
    void onRequest(const std::function<void(TcpConnection*)>& then)
    {
        // Qt calls slots in the order of their connection, so this one runs after those connected
        // earlier. It disconnects itself after one message.
        QObject::connect(
            server(), &TarnelServer::networkMessage, server(),
            [then](const NetworkMessage&, TcpConnection* connection) { then(connection); },
            Qt::SingleShotConnection);
    }

    bool areRoomsLoaded() const
    {
        // Starts as false and is shared, because the coroutine may still be waiting when this
        // function returns.
        const auto areLoaded = std::make_shared<bool>();
        // Engine and flag are passed as parameters, not captured: a coroutine keeps copies of its
        // parameters, but captures would die with the lambda.
        const auto ask = [](const Engine* engine, std::shared_ptr<bool> areLoaded) -> LongWork<> {
            LongWork<> loading = engine->textMessageEngine()->loadRooms();
            co_await loading;
            *areLoaded = true;
        };
        // If nothing is left to load, the coroutine runs to its end within start() and the flag is
        // already set; otherwise it is suspended and the flag reads false.
        engine()->longWork()->start(ask(engine(), areLoaded), {.m_pace = LongWorkRun::Pace::Reading});
        return *areLoaded;
    }

    const User ann = addUser("ann");
    const Room room = addPublicRoom({ann});
};

} // namespace

TEST_F(FirstSynchronisation, waitsForTheRoomsAndIsNotOvertakenByItsSendersNextRequest)
{
    TestClient& anns = logIn(ann);
    // Starts as true, so the test also fails if the hook is not called.
    bool wasLoadedAtOnce = true;
    onRequest([&](TcpConnection*) { wasLoadedAtOnce = areRoomsLoaded(); });

    // One write carries both frames, so the ping follows directly behind the request that has to
    // wait.
    anns.sendRaw(TestClient::frameOf(TextMessageSummaryChecksumsRequest(1, 100))
                 + TestClient::frameOf(TcpPingRequest(2, 0, 0)));
    anns.waitFor<TcpPingResponse>();

    EXPECT_FALSE(wasLoadedAtOnce);
    const auto isAnswer = [](const auto& message) {
        return message->type() == TextMessageSummaryChecksumsResponse::Type;
    };
    // No further waiting here: once the ping is answered, the earlier answer must already be in
    // the inbox.
    EXPECT_TRUE(std::ranges::any_of(anns.inbox(), isAnswer));
}

TEST_F(FirstSynchronisation, goesOnWhenARequesterVanishes)
{
    TestClient& vanishing = logIn(ann);
    TestClient& staying = logIn(ann);
    // Deletion is left to the event loop, since the connection is still in use while the signal is
    // being delivered.
    onRequest([](TcpConnection* connection) { connection->deleteLater(); });
    vanishing.send(UsersToRoomsChartRequest(1, QByteArray()));
    ASSERT_TRUE(vanishing.waitUntilClosed());

    // The second client of the same user asks after the first has gone, and must still get its
    // chart.
    EXPECT_EQ(staying.ask<UsersToRoomsChartRequest>(QByteArray()).chart().m_targetUserId, ann.m_userId);
}

// The web API makes its requests inside this process.
TEST_F(FirstSynchronisation, ofAWebClientWaitsForTheRoomsToo)
{
    bool isAnswered = false;
    ASSERT_TRUE(networkMessageProcessor()->tryHandleForUser(
        UsersToRoomsChartRequest(1, QByteArray()), ann.m_userId, QByteArray(),
        [&](const RequestResult& result) { isAnswered = result.m_response != nullptr; }));

    // Being accepted is not being answered: the receiver has not run yet and needs the event loop
    // to go on.
    EXPECT_FALSE(isAnswered);
    EXPECT_TRUE(waitUntil([&] { return isAnswered; }));
}

TEST_F(FirstSynchronisation, endsWhenAWebClientVanishes)
{
    // Stands for the web client. It is handed over with the request and destroyed while the
    // request waits.
    auto client = std::make_unique<QObject>();
    std::optional<RequestResult> result;
    ASSERT_TRUE(networkMessageProcessor()->tryHandleForUser(
        UsersToRoomsChartRequest(1, QByteArray()), ann.m_userId, QByteArray(),
        [&](const RequestResult& given) { result = given; }, client.get()));
    client.reset();

    ASSERT_TRUE(waitUntil([&] { return result.has_value(); }));
    // The receiver must still be called, either without a response or with one that carries an
    // error.
    EXPECT_TRUE(!result->m_response || result->m_response->error().hasError());
}
