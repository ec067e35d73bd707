/*
 * Shows that a client may renew its TLS keys a limited number of times at once and then about once
 * a second. The first test does so over a real connection with a client built directly on OpenSSL,
 * which keeps the encrypted bytes in two memory buffers and moves them to and from the socket by
 * hand. The second feeds the pure function nextState with invented times, so it needs no waiting.
 */
#include "network/impl/TlsRecordLimit.h"

#include "PingServer.h"

#include <openssl/ssl.h>

using namespace client_server_protocol;
using namespace testing;

namespace {

// Qt's own client never renews its keys.
class KeyRenewingClient
{
public:
    explicit KeyRenewingClient(quint16 port)
    {
        // From here on SSL_free releases both buffers, so the destructor must not.
        SSL_set_bio(m_tls, m_received, m_unsent);
        m_socket.connectToHost(QHostAddress::LocalHost, port);
        // SSL_connect can only go as far as the bytes received allow, so it is repeated after each
        // exchange until it succeeds or the server has hung up.
        EXPECT_TRUE(waitUntil([this] { return SSL_connect(m_tls) == 1 || !exchangeBytes(); }));
    }
    ~KeyRenewingClient()
    {
        SSL_free(m_tls);
        SSL_CTX_free(m_context);
    }
    Q_DISABLE_COPY_MOVE(KeyRenewingClient)

    void renewKeys(int times)
    {
        for (int i = 0; i < times; ++i) {
            EXPECT_EQ(SSL_key_update(m_tls, SSL_KEY_UPDATE_NOT_REQUESTED), 1);
            // Writes the key update into m_unsent. Nothing reaches the socket before isServed, so
            // the updates arrive in one burst.
            EXPECT_EQ(SSL_do_handshake(m_tls), 1);
        }
    }

    // Pings until the server answers or hangs up.
    bool isServed()
    {
        const QByteArray ping = TestClient::frameOf(TcpPingRequest(1, 0, 0));
        char answer = 0;
        EXPECT_TRUE(waitUntil([&] {
            SSL_write(m_tls, ping.data(), int(ping.size()));
            return !exchangeBytes() || SSL_read(m_tls, &answer, 1) == 1;
        }));
        // Stays 0 when the server hung up without an answer, which then compares as not served.
        return answer == DataFrame::DataFrameSignature[0];
    }

private:
    // False when the server has hung up.
    bool exchangeBytes()
    {
        std::array<char, 4096> buffer;
        for (int size = 0; (size = BIO_read(m_unsent, buffer.data(), buffer.size())) > 0;)
            m_socket.write(buffer.data(), size);
        const QByteArray bytes = m_socket.readAll();
        BIO_write(m_received, bytes.data(), int(bytes.size()));
        return m_socket.state() != QAbstractSocket::UnconnectedState;
    }

    QTcpSocket m_socket;
    // Must stand before m_tls, which is initialised from it.
    SSL_CTX* const m_context = SSL_CTX_new(TLS_client_method());
    SSL* const m_tls = SSL_new(m_context);
    BIO* const m_received = BIO_new(BIO_s_mem()); // both belong to m_tls
    BIO* const m_unsent = BIO_new(BIO_s_mem());
};

class TlsClient : public PingServer
{
};

TEST_F(TlsClient, mayRenewItsKeysNowAndThenButNotWithoutEnd)
{
    KeyRenewingClient honest(port()), greedy(port());
    honest.renewKeys(TlsRecordLimit::MaxRecordsAtOnce);
    greedy.renewKeys(10'000);

    EXPECT_FALSE(greedy.isServed());
    EXPECT_TRUE(honest.isServed());
}

TEST(TlsRecordLimit, allowsAnotherRecordEachSecond)
{
    quint64 now = 1'000'000;
    // Zero is both the state of a fresh connection and the sign of a refusal. A refused result is
    // therefore only compared below and not stored.
    quint64 state = 0;
    for (int i = 0; i < TlsRecordLimit::MaxRecordsAtOnce; ++i)
        ASSERT_NE(state = TlsRecordLimit::nextState(state, now), 0) << i;
    EXPECT_EQ(TlsRecordLimit::nextState(state, now), 0);

    // Each step adds a second and uses up the one record it brings. After ten times the initial
    // allowance the reserve is still empty, so the next record within the same second is refused.
    for (int i = 0; i < 10 * TlsRecordLimit::MaxRecordsAtOnce; ++i)
        ASSERT_NE(state = TlsRecordLimit::nextState(state, now += 1'000), 0) << i;
    EXPECT_EQ(TlsRecordLimit::nextState(state, now), 0);
}

} // namespace
