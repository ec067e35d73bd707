/*
 * Sends raw bytes, plain or inside TLS, to a listener and observes what becomes of the socket: it
 * goes to the pool, is handed out by a signal, or is closed. The recogniser is tested alone first,
 * since its answer decides which way a socket goes. Further tests cover certificates, the choice
 * of a port, the replacement of a listener and failures to accept or to listen. Many of them read
 * the log as well, because a dropped client is told nothing.
 */
#include "PingServer.h"
#include "network/NetworkUtil.h"
#include "network/impl/Protocol.h"
#include "network/tls/SslCertificateFactory.h"
#include "support/Sanitizers.h"

#include <QScopeGuard>
#include <QTcpServer>
#include <QThread>

#include <fcntl.h>
#include <sys/resource.h>
#include <unistd.h>

using namespace client_server_protocol;
using namespace testing;

namespace {

const QByteArray get = "GET / HTTP/1.1\r\n";
// Announces a record of 0x0200 = 512 bytes but holds only its start, so a TLS handshake begun with
// it alone stays unfinished.
const QByteArray clientHelloStart = hex("16 0301 0200 01 0001");

class Listener : public PingServer
{
protected:
    std::unique_ptr<QTcpSocket> sendPlain(const QByteArray& bytes)
    {
        auto socket = std::make_unique<QTcpSocket>();
        socket->connectToHost(QHostAddress::LocalHost, port());
        // The socket is not connected yet. Qt keeps the bytes and sends them once it is.
        socket->write(bytes);
        return socket;
    }

    static bool getsClosed(const QTcpSocket& socket)
    {
        return waitUntil([&] { return socket.state() == QAbstractSocket::UnconnectedState; });
    }
};

TEST(Protocol, isRecognisedByTheFirstBytes)
{
    // Undefined means that more bytes are needed, Unknown that no more will help. A GET has to
    // wait for its headers, since they may turn it into a WebSocket: that is settled as soon as
    // both header lines are complete, while plain HTTP needs the empty line. Without a decision
    // the wait ends above 32'768 bytes; the last case has 16 + 6 * 6'000 = 36'016.
    const std::pair<QByteArray, Protocol> cases[] = {
        {"QNRAKDF", Protocol::Undefined},
        {"QNRAKDF:", Protocol::DataFrame},
        {clientHelloStart, Protocol::SslHandshake},
        {hex("16 0301 0200 02 0001"), Protocol::Unknown},
        {"POST /ap", Protocol::Http},
        {"PATCH /a", Protocol::Http},
        {"post /ap", Protocol::Unknown},
        {get + "Host: a\r\n", Protocol::Undefined},
        {get + "Host: a\r\n\r\n", Protocol::Http},
        {get + "Upgrade: websocket\r\nConnection: Upgrade\r\n", Protocol::WebSocket},
        {get + "connection: UPGRADE\r\nupgrade: WebSocket\r\n", Protocol::WebSocket},
        {get + "Upgrade: websocket\r\nConnection: keep-alive, Upgrade\r\n", Protocol::WebSocket},
        {get + "Upgrade: websocket\r\nConnection: Upgrade", Protocol::Undefined},
        {get + "Upgrade: websocket\r\nConnection: no-upgrade\r\n\r\n", Protocol::Http},
        {get + "Upgrade: h2c\r\nConnection: Upgrade\r\n\r\n", Protocol::Http},
        {get + "\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n", Protocol::Http},
        {QByteArray("GET ").leftJustified(32'768, 'x'), Protocol::Undefined},
        {QByteArray("GET ").leftJustified(32'769, 'x'), Protocol::Unknown},
        {get + QByteArray("A: b\r\n").repeated(6'000), Protocol::Unknown},
    };
    for (const auto& [bytes, expected] : cases)
        EXPECT_EQ(recogniseProtocol(bytes), expected) << bytes.left(100).toStdString();
}

TEST_F(Listener, handsWebSocketsAndHttpToTheMainThreadWithEveryByte)
{
    QObject receiver;
    QTcpSocket* taken = nullptr;
    QString takenAs;
    const auto takeAs = [&](const char* name) {
        return [&, name](QTcpSocket* socket) {
            // Taking the socket over as a parent is what keeps it open; one without a taker is
            // closed, as a later test shows.
            socket->setParent(&receiver);
            taken = socket;
            takenAs = name;
        };
    };
    QObject::connect(&m_listener, &TcpListener::newHttpConnection, takeAs("http"));
    QObject::connect(&m_listener, &TcpListener::newWebSocketConnection, takeAs("websocket"));

    const auto expectConversation = [&](QTcpSocket* client, const QByteArray& request, const char* expected) {
        // Waits for the full size, so bytes that the listener read for recognition and did not
        // give back would show as a timeout.
        ASSERT_TRUE(waitUntil([&] { return taken && taken->bytesAvailable() == request.size(); }));
        EXPECT_EQ(takenAs, expected);
        EXPECT_EQ(taken->thread(), QThread::currentThread());
        EXPECT_TRUE(taken->readAll() == request);
        // Clears the pointer for the next round, which would otherwise find the old socket.
        std::exchange(taken, nullptr)->write("answer");
        EXPECT_TRUE(waitUntil([&] { return client->peek(6) == "answer"; }));
    };
    const std::pair<QByteArray, const char*> cases[] = {
        {get + "\r\n", "http"},
        {"POST / HTTP/1.1\r\n\r\n" + QByteArray(1'000'000, 'x'), "http"},
        {get + "Upgrade: websocket\r\nConnection: Upgrade\r\n\r\n", "websocket"},
    };
    for (const auto& [request, expected] : cases) {
        // The temporary socket lives until the end of this whole statement, thus through the
        // conversation.
        expectConversation(sendPlain(request).get(), request, expected);

        TestClient encrypted(port());
        // Keeps the test client from reading the answer itself, so that it can be peeked at in the
        // socket.
        encrypted.socket().disconnect(SIGNAL(readyRead()));
        encrypted.sendRaw(request);
        expectConversation(&encrypted.socket(), request, expected);
    }
}

TEST_F(Listener, asksNoClientForACertificate)
{
    QObject receiver;
    const QSslSocket* taken = nullptr;
    QObject::connect(&m_listener, &TcpListener::newHttpConnection, [&](QTcpSocket* socket) {
        socket->setParent(&receiver);
        taken = qobject_cast<QSslSocket*>(socket);
    });
    // The client has a certificate ready, so a server that asked for one would get it and the
    // check below would notice.
    const SslCertificate own = TestCertificate().toSslCertificate();
    TestClient client(port());
    client.socket().setLocalCertificateChain(own.chain());
    client.socket().setPrivateKey(own.privateKey());
    client.sendRaw(get + "\r\n");

    ASSERT_TRUE(waitUntil([&] { return taken; }));
    EXPECT_TRUE(taken->peerCertificate().isNull());
}

TEST_F(Listener, closesASocketThatNobodyTakes)
{
    EXPECT_TRUE(getsClosed(*sendPlain(get + "\r\n")));
}

TEST_F(Listener, dropsWhatItCannotServe)
{
    EXPECT_TRUE(getsClosed(*sendPlain(TestClient::frameOf(TcpPingRequest(1, 0, 0)))));
    EXPECT_TRUE(getsClosed(*sendPlain("SSH-2.0-client")));
    EXPECT_TRUE(getsClosed(*sendPlain("GET " + QByteArray(1'000'000, 'x'))));
    EXPECT_TRUE(getsClosed(*sendPlain(clientHelloStart + QByteArray(1'000, 'x'))));
    TestClient twice(port());
    // These bytes go through the established encryption, so the server sees a second TLS handshake
    // inside the first.
    twice.sendRaw(clientHelloStart);
    EXPECT_TRUE(twice.waitUntilClosed());

    // Five clients were dropped but only four lines appear: the garbled TLS handshake leaves no
    // critical one. The two lines for unknown protocols belong to the SSH greeting and to the
    // endless GET.
    EXPECT_THAT(
        m_log.take(QtCriticalMsg),
        ElementsAre("DataFrame protocol on non-encrypted socket is not supported  \"127.0.0.1\"",
                    "Unknown protocol on  \"127.0.0.1\"", "Unknown protocol on  \"127.0.0.1\"",
                    "Trying to initiate SSL-Handshake on already encrypted socket, aborting connection..."));
    EXPECT_EQ(m_pool->connectionCount(), 0);
}

TEST_F(Listener, dropsClientsThatDoNotShowTheirProtocolInTime)
{
    m_listener.setRecognitionTimeout(200);
    // The four clients stop at different stages: without a byte, one byte short of the data frame
    // signature, in the middle of the TLS handshake, and after it. The time limit has to cover
    // each.
    const auto silent = sendPlain("");
    const auto tooShort = sendPlain("QNRAKDF");
    const auto stuckInHandshake = sendPlain(clientHelloStart);
    TestClient silentInsideTls(port());

    EXPECT_TRUE(getsClosed(*silent) && getsClosed(*tooShort) && getsClosed(*stuckInHandshake));
    EXPECT_TRUE(silentInsideTls.waitUntilClosed());
    EXPECT_THAT(m_log.take(QtWarningMsg), IsEmpty());
}

TEST_F(Listener, refusesTlsWithoutACertificate)
{
    // The listener starts even so; only the attempt to encrypt fails.
    const TcpListener listener(HostPort("localhost", 0), SslCertificate());

    EXPECT_FALSE(TestClient(listener.serverPort()).waitUntilConnected());
    EXPECT_TRUE(
        m_log.contains("Failed to initiate SSL-Handshake, m_certificate or/and m_privateKey are NULLs"));
}

TEST_F(Listener, presentsTheWholeChainWithAKeyOfAnyType)
{
    // Serves just as a second link. The test compares the chain presented with the chain given, so
    // this one need not have signed the other.
    const QByteArray intermediate = TestCertificate().m_certificatePem;
    for (const auto type : {TestCertificate::EllipticCurve, TestCertificate::Ed25519, TestCertificate::Rsa}) {
        const TestCertificate own(type);
        const QByteArray chain = own.m_certificatePem + intermediate;
        const TcpListener listener(HostPort("127.0.0.1", 0),
                                   SslCertificateFactory::createFromPemData(chain, own.m_privateKeyPem, {}));

        TestClient client(listener.serverPort());
        ASSERT_TRUE(client.waitUntilConnected()) << type;
        EXPECT_EQ(client.socket().peerCertificateChain(), QSslCertificate::fromData(chain));
    }
}

TEST_F(Listener, takesOnlyUnrecognisedClientsWithItWhenItIsReplaced)
{
    const SslCertificate certificate = TestCertificate().toSslCertificate();
    auto listener = std::make_unique<TcpListener>(HostPort("127.0.0.1", 0), certificate);
    QObject::connect(listener.get(), &TcpListener::newDataFrameConnection, m_pool.get(),
                     &TcpConnectionPool::createConnection);
    // Port 0 let the system choose, so the real address is kept for the successor.
    const HostPort address = listener->boundHostPort();
    TestClient established(address.m_port), undecided(address.m_port);
    // The answered ping has moved the first client into the pool. The second has finished TLS but
    // sent nothing, so it still belongs to the listener.
    ASSERT_TRUE(isServed(established) && undecided.waitUntilConnected());

    // The old listener has to go first. Assigning the new one directly would construct it while
    // the old one still holds the address.
    listener.reset();
    listener = std::make_unique<TcpListener>(address, certificate);

    EXPECT_TRUE(undecided.waitUntilClosed());
    EXPECT_TRUE(isServed(established));
    EXPECT_TRUE(TestClient(address.m_port).waitUntilConnected());
}

TEST_F(Listener, acceptsAgainAfterTheProcessRanOutOfDescriptors)
{
    if (IsSanitized)
        GTEST_SKIP()
            << "The check of dynamic types opens a pipe, and without one takes any object for invalid.";

    TestClient established(port());
    ASSERT_TRUE(isServed(established));
    TestClient late(port());
    // The kernel completes a connection before the server accepts it, so this client can be
    // waiting when the descriptors run out.
    ASSERT_TRUE(late.socket().waitForConnected());
    {
        rlimit limit{};
        getrlimit(RLIMIT_NOFILE, &limit);
        // Restores the limit at the end of the block, however it is left, since it applies to the
        // whole process.
        const auto restore = qScopeGuard([&] { setrlimit(RLIMIT_NOFILE, &limit); });
        // open returns the lowest unused number, and the limit is one above the highest number
        // allowed. If it returns 40, then 0 to 39 are taken and a limit of 40 leaves none for a
        // new socket, while those already open go on working.
        const int lowestFree = open("/dev/null", O_RDONLY);
        close(lowestFree);
        const rlimit exhausted{rlim_t(lowestFree), limit.rlim_max};
        setrlimit(RLIMIT_NOFILE, &exhausted);

        EXPECT_TRUE(waitUntil([&] { return m_log.contains("TcpListener cannot accept connections:"); }));
        EXPECT_TRUE(isServed(established));
    }
    // No new client arrives after the limit is restored, so the listener must try again by itself.
    EXPECT_TRUE(isServed(late));
}

TEST_F(Listener, drawsPortsUntilOneIsSuitableButNotForEver)
{
    QList<HostPort> drawn;
    // Refuses two ports and accepts the third, which must be the one that is bound in the end.
    const TcpListener listener(HostPort("localhost", 0), {}, [&](const HostPort& hostPort) {
        drawn.append(hostPort);
        return drawn.size() == 3;
    });
    ASSERT_EQ(drawn.size(), 3);
    EXPECT_EQ(listener.boundHostPort(), drawn.last());

    // When every port is refused, the listener gives up the search and still listens on one.
    EXPECT_NE(TcpListener(HostPort("localhost", 0), {}, [](const HostPort&) { return false; }).serverPort(),
              0);
}

TEST(ListenerDeathTest, endsTheProcessWhenItCannotListen)
{
    // This style starts the test program anew for the dying part instead of only forking, which is
    // unreliable once there are threads.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    QTcpServer other;
    ASSERT_TRUE(other.listen(QHostAddress::LocalHost));

    // The new process runs the test from its beginning and may occupy another port, so the pattern
    // accepts any number.
    EXPECT_EXIT(
        TcpListener(HostPort("127.0.0.1", other.serverPort()), {}), ExitedWithCode(255),
        "Error in TcpListener, address: 127.0.0.1:[0-9]+, error: The bound address is already in use");
    EXPECT_EXIT(TcpListener(HostPort("chat.example", 0), {}), ExitedWithCode(255), "Error in TcpListener");
}

TEST(ListenAddress, isNeverWiderThanWhatWasAskedFor)
{
    EXPECT_EQ(NetworkUtil::listenAddress("localhost"), QHostAddress("127.0.0.1"));
    EXPECT_EQ(NetworkUtil::listenAddress("0.0.0.0"), QHostAddress("0.0.0.0"));
    EXPECT_EQ(NetworkUtil::listenAddress("[::1]"), QHostAddress("::1"));
    // Names are not looked up, and a mistake gives a null address instead of falling back to one
    // that listens everywhere.
    for (const char* mistake : {"", "127.0.0.256", "chat.example", "[]"})
        EXPECT_TRUE(NetworkUtil::listenAddress(mistake).isNull()) << mistake;
}

} // namespace
