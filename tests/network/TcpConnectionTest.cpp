/*
 * Connects test clients to the fixture's server and watches both ends of each connection. What a
 * client sends goes through the pool into m_otherMessages, and what the server sends is taken from
 * the client. connectionOf links the two sides; it pings first, so the connection exists on the
 * server when a test uses or deletes it. Several tests then destroy one side while data is still
 * under way.
 */
#include "PingServer.h"
#include "common/RandomUtil.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

class Connections : public PingServer
{
};

ServerErrorEvent eventOfSize(int size)
{
    return ServerErrorEvent(QString(size, 'x'));
}

TEST_F(Connections, carryMessagesOfEveryWeightInOrderBothWays)
{
    TestClient client(port());
    TcpConnection* connection = connectionOf(client);
    // The 20'000 random bytes become 40'000 hex digits, which no compression can bring below about
    // 20'000 bytes, so the one message sent compressed is still a heavy one.
    const QString noise = RandomUtil::randomByteArray(20'000).toHex();
    // Light texts stand directly behind heavy ones, where they would overtake if the two kinds
    // went different ways. The empty text must arrive as a message, too.
    const QStringList texts = {"first", QString(5'000'000, 'x'), "light", noise,
                               "",      QString(300'000, 'y'),   "last"};

    for (const QString& text : texts) {
        client.send(ServerErrorEvent(text), text == noise ? Compression::Allowed : Compression::Forbidden);
        connection->sendToClient(ServerErrorEvent(text));
    }
    const QList<ServerErrorEvent> received = client.takeAll<ServerErrorEvent>();

    ASSERT_EQ(received.size(), texts.size());
    ASSERT_EQ(m_otherMessages.size(), size_t(texts.size()));
    for (int i = 0; i < texts.size(); ++i) {
        // Compared inside EXPECT_TRUE because EXPECT_EQ would print texts of millions of
        // characters on failure.
        EXPECT_TRUE(received[i].explanation() == texts[i]) << i;
        EXPECT_TRUE(m_otherMessages[i]->as<ServerErrorEvent>()->explanation() == texts[i]) << i;
    }
    EXPECT_EQ(connection->peerAddress(), QHostAddress(QHostAddress::LocalHost));
    EXPECT_THAT(m_log.take(QtWarningMsg), IsEmpty());
}

TEST_F(Connections, sendALargeMessageBeforeTheyClose)
{
    TestClient client(port());
    TcpConnection* connection = connectionOf(client);
    client.handshake();
    connection->sendToClient(eventOfSize(5'000'000));
    // Follows the send at once, with no events processed between them, so the destruction itself
    // must see to it that the rest is sent.
    delete connection;

    EXPECT_EQ(client.waitFor<ServerErrorEvent>().explanation().size(), 5'000'000);
    EXPECT_TRUE(client.waitUntilClosed());
}

TEST_F(Connections, compressAsTheLastHandshakeAllows)
{
    TestClient client(port());
    TcpConnection* connection = connectionOf(client);
    const auto sizeOnTheWire = [&] {
        // The difference is right only because the whole message is awaited before the second
        // reading.
        const qint64 before = client.bytesReceived();
        connection->sendToClient(eventOfSize(10'000));
        EXPECT_EQ(client.waitFor<ServerErrorEvent>().explanation().size(), 10'000);
        return client.bytesReceived() - before;
    };

    // Before any handshake nothing may be compressed. The 10'000 equal characters shrink to under
    // 200 bytes once it is allowed, so the two cases cannot be confused.
    EXPECT_GT(sizeOnTheWire(), 10'000);
    client.handshake(Compression::Allowed);
    EXPECT_LT(sizeOnTheWire(), 200);
    client.handshake(Compression::Forbidden);
    EXPECT_GT(sizeOnTheWire(), 10'000);
}

TEST_F(Connections, sendEverythingBeforeTheyClose)
{
    TestClient client(port());
    TcpConnection* connection = connectionOf(client);
    // With a client that does not read, the 8'000'000 characters cannot all leave before the
    // connection is deleted.
    client.stopReading();

    connection->sendToClient(eventOfSize(8'000'000));
    connection->sendToClient(ServerErrorEvent("goodbye"));
    delete connection;
    // Arrives at a connection that is already closing. With TCP, closing a socket that holds
    // unread data may reset the connection and lose what is still to be delivered, so the server
    // has to cope with such input until it has sent everything.
    client.send(TcpPingRequest(1, 0, 0));
    client.resumeReading();

    ASSERT_TRUE(client.waitUntilClosed());
    EXPECT_EQ(client.waitFor<ServerErrorEvent>().explanation().size(), 8'000'000);
    EXPECT_EQ(client.waitFor<ServerErrorEvent>().explanation(), "goodbye");
    // The client may see the end before the server has finished its own cleaning up, so the line
    // is waited for.
    EXPECT_TRUE(waitUntil([&] { return m_log.contains("Destroyed; \"Peer: 127.0.0.1, Uptime: "); }));
}

TEST_F(Connections, deliverTheLastMessagesOfAClientThatLeaves)
{
    TestClient client(port());
    connectionOf(client);

    for (int i = 0; i < 500; ++i)
        client.send(ServerErrorEvent("last words"));
    // The server may learn of the end while many of the 500 messages are still unread. It has to
    // deliver them before the connection leaves the pool.
    client.close();

    ASSERT_TRUE(waitUntil([&] { return m_pool->connectionCount() == 0; }));
    EXPECT_EQ(m_otherMessages.size(), 500u);
}

TEST_F(Connections, closeWithTheirPoolWhichSaysNothingOfIt)
{
    TestClient client(port());
    connectionOf(client)->sendToClient(ServerErrorEvent("goodbye"));
    // A pool that is itself being destroyed must not announce its connections, since receivers
    // would then call into a half destroyed object.
    QObject::connect(m_pool.get(), &TcpConnectionPool::connectionIsAboutToBeDestroyed, [] { ADD_FAILURE(); });

    m_pool.reset();

    EXPECT_EQ(client.waitFor<ServerErrorEvent>().explanation(), "goodbye");
    EXPECT_TRUE(client.waitUntilClosed());
}

TEST_F(Connections, areBoundToASessionOnce)
{
    TestClient client(port());
    TcpConnection* connection = connectionOf(client);
    int signalCount = 0;
    QObject::connect(m_pool.get(), &TcpConnectionPool::userSessionIdSet, [&] { ++signalCount; });

    // Only the first "one" is accepted. The empty ID, the repetition and the change to "other"
    // each leave one critical line and no signal.
    for (const char* id : {"", "one", "one", "other"})
        connection->setUserSessionId(id);

    EXPECT_EQ(connection->userSessionId(), "one");
    EXPECT_EQ(signalCount, 1);
    EXPECT_THAT(m_log.take(QtCriticalMsg),
                ElementsAre("The userSessionId is empty.", "The userSessionId is already set to this value.",
                            "Attempt to change an already set m_userSessionId."));
}

TEST_F(Connections, areFoundUntilTheyAreDestroyed)
{
    TestClient olderClient(port()), newerClient(port());
    TcpConnection* older = connectionOf(olderClient);
    TcpConnection* newer = connectionOf(newerClient);
    const QByteArray newerId = newer->connectionId();
    older->setUserSessionId("session");
    newer->setUserSessionId("session");
    // The newest connection of a session comes first.
    EXPECT_THAT(m_pool->connectionsByUserSessionId("session"), ElementsAre(newer, older));

    QList<TcpConnection*> foundAtSignals;
    // Looks the connection up from within both signals: at the first it must still be found, at
    // the second no longer, which gives newer and then nullptr.
    const auto look = [&] { foundAtSignals.append(m_pool->findConnectionByConnectionId(newerId)); };
    QObject::connect(m_pool.get(), &TcpConnectionPool::connectionIsAboutToBeDestroyed, look);
    QObject::connect(m_pool.get(), &TcpConnectionPool::connectionDestroyed, look);
    newerClient.socket().abort();

    ASSERT_TRUE(waitUntil([&] { return m_pool->connectionCount() == 1; }));
    EXPECT_THAT(foundAtSignals, ElementsAre(newer, nullptr));
    EXPECT_THAT(m_pool->connectionsByUserSessionId("session"), ElementsAre(older));
    EXPECT_THAT(m_pool->connectionsByUserSessionId(""), IsEmpty());
}

TEST_F(Connections, inAListHearOnceAndOnlyAfterTheirHandshake)
{
    TestClient greeted(port()), ungreeted(port());
    greeted.handshake();
    TcpConnection* twice = connectionOf(greeted);
    // The null pointer and the second mention of the same connection are each reported and left
    // out, so two connections remain.
    TcpConnectionList list{twice, nullptr, connectionOf(ungreeted), twice};

    list.sendToAll(ServerErrorEvent("news"));

    EXPECT_EQ(greeted.takeAll<ServerErrorEvent>().size(), 1);
    EXPECT_EQ(ungreeted.takeAll<ServerErrorEvent>().size(), 0);
    EXPECT_THAT(m_log.take(QtCriticalMsg),
                ElementsAre("The nullptr encountered while a Connection* expected.",
                            "Duplicate connection encountered. Ignored."));
    // Both ends of the range count: the greeted client has version 21 and is found by 21 to 21.
    // The other has not named a version and is not found even by a range that begins at 0.
    EXPECT_THAT(list.allByClientProtocolVersionRange(21, 21), ElementsAre(twice));
    EXPECT_THAT(list.allByClientProtocolVersionRange(0, 20), IsEmpty());

    twice->setUserSessionId("session");
    list.removeAllByUserSessionId("session");
    EXPECT_THAT(list, ElementsAre(connectionOf(ungreeted)));
}

TEST_F(Connections, ofACrowdKeepBroadcastsAndAnswersInOrder)
{
    m_listener.setRecognitionTimeout(120'000); // this one thread makes the handshakes of all the clients
    // A deque leaves its elements where they are while it grows, so the clients need not be
    // movable.
    std::deque<TestClient> clients;
    for (int i = 0; i < 100; ++i)
        clients.emplace_back(port());
    TcpConnectionList all;
    for (TestClient& client : clients) {
        client.handshake();
        all.append(connectionOf(client));
    }

    // Broadcasts and single messages are sent by different calls, yet each client must get 1, 2, 3
    // in the order of the calls.
    all.sendToAll(ServerErrorEvent("1"));
    for (TcpConnection* connection : all)
        connection->sendToClient(ServerErrorEvent("2"));
    all.sendToAll(ServerErrorEvent("3"));

    for (TestClient& client : clients) {
        for (const char* expected : {"1", "2", "3"})
            EXPECT_EQ(client.waitFor<ServerErrorEvent>().explanation(), expected);
    }
}

} // namespace
