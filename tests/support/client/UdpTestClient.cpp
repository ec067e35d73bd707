/*
 * Exchanges encrypted datagrams with the server on behalf of one user session. An outgoing message
 * is serialized, sealed with the cipher and sent together with the hash of the session id; an
 * incoming datagram is counted, opened with the same cipher and, if it holds a message, added to
 * the inbox. Both directions share the current key, so pending datagrams have to be read before it
 * changes. catchUp() pings over this same path.
 */
#include "support/client/UdpTestClient.h"

#include "client_server_protocol/messages/Pings.h"
#include "support/Require.h"
#include "support/Wait.h"

#include <QNetworkDatagram>

using namespace client_server_protocol;

namespace {

// Not the servers' address, where it could hold the UDP port that goes with another test's TCP port.
constexpr char OwnAddress[] = "127.0.0.2";

constexpr int PingTimeoutMs = 10'000;
// Together with the timeout above, a silent server fails the test after about 30 seconds.
constexpr int PingAttempts = 3;

} // namespace

UdpTestClient::UdpTestClient(quint16 port, const QByteArray& userSessionId, const QByteArray& key,
                             const QHostAddress& server)
    : m_server(server),
      m_port(port),
      m_userSessionIdHash(NetworkMessage::userSessionIdHash(userSessionId)),
      m_cipher(userSessionId)
{
    m_cipher.setKey(key);
    // No port is named, so the system picks a free one. For an IPv6 server the client binds to the
    // server's own address.
    if (!m_socket.bind(server.protocol() == QAbstractSocket::IPv4Protocol ? QHostAddress(OwnAddress)
                                                                          : server))
        qFatal("A UDP client gets no port.");
    QObject::connect(&m_socket, &QUdpSocket::readyRead, [this] { receive(); });
}

void UdpTestClient::setKey(const QByteArray& key)
{
    // Datagrams still waiting in the socket were sealed for the old key and could not be opened
    // after the change.
    receive();
    m_cipher.setKey(key);
}

void UdpTestClient::sendRaw(const QByteArray& datagram)
{
    if (m_socket.writeDatagram(datagram, m_server, m_port) != datagram.size())
        qFatal("A datagram cannot be sent: %s", qPrintable(m_socket.errorString()));
}

QByteArray UdpTestClient::datagramOf(const NetworkMessage& message)
{
    return datagramOf(message.toByteArray(Compression::Forbidden));
}

QByteArray UdpTestClient::datagramOf(const QByteArray& messageBytes)
{
    return ClientDatagram{m_userSessionIdHash, m_cipher.seal(messageBytes)}.toByteArray();
}

// A ping is lost if the port is not open yet, or if a flood has filled it.
void UdpTestClient::catchUp()
{
    // All attempts share this id, so a late answer to the first ping also ends a later attempt.
    const qint32 requestId = Request::nextRequestId();
    const auto isAnswered = [&] {
        // Answers with another id are leftovers of earlier pings. They are taken out and dropped.
        while (const std::unique_ptr<NetworkMessage> answer = take(UdpPingResponse::Type)) {
            if (answer->as<UdpPingResponse>()->requestId() == requestId)
                return true;
        }
        return false;
    };
    for (int i = 0; i < PingAttempts; ++i) {
        send(UdpPingRequest(requestId));
        if (waitUntil(isAnswered, PingTimeoutMs))
            return;
    }
    failTest("The server does not answer a UDP ping.");
}

int UdpTestClient::datagramCount()
{
    // Counts also what has arrived but has not been announced by the event loop yet.
    receive();
    return m_datagramCount;
}

void UdpTestClient::receive()
{
    // Takes everything that is pending, since one readyRead may stand for several datagrams.
    while (m_socket.hasPendingDatagrams()) {
        const QNetworkDatagram datagram = m_socket.receiveDatagram();
        // Counted before it is opened, so a datagram that the key does not fit counts too.
        ++m_datagramCount;
        m_lastSenderAddress = datagram.senderAddress();
        if (auto message = readDatagramMessage(m_cipher.open(datagram.data()).value_or(QByteArray())))
            add(std::move(message));
    }
}
