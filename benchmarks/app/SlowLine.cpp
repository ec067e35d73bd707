/*
 * Relays between one client and the server. Bytes from the client are passed on as soon as they
 * arrive, while those from the server are fetched by a timer, only as many as the rate allows for
 * the time since the last tick. What is not fetched fills the small receive buffer and then holds
 * up the server through TCP's own flow control.
 */
#include "app/SlowLine.h"

#include <QTcpSocket>

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <unistd.h>

namespace {

constexpr int TickMs = 10;

// As on Ethernet. For the huge segments of the loopback interface the server's system would keep megabytes.
constexpr int SegmentSize = 1'400;
constexpr int ReceiveBufferSize = 128 * 1024;

} // namespace

SlowLine::SlowLine(quint16 serverPort, qint64 bytesPerSecond) : m_bytesPerSecond(bytesPerSecond)
{
    connectToServer(serverPort);
    if (!m_listener.listen(QHostAddress::LocalHost))
        qFatal("The slow line gets no port.");
    QObject::connect(&m_listener, &QTcpServer::newConnection, [this] {
        m_client = m_listener.nextPendingConnection();
        QObject::connect(m_client, &QTcpSocket::readyRead, [this] { carryToServer(); });
        // The time counts from the client's arrival, or the first tick would allow for all the
        // time before it.
        m_sinceLastTick.start();
        m_clock.start(TickMs);
    });
    m_clock.setTimerType(Qt::PreciseTimer);
    QObject::connect(&m_clock, &QTimer::timeout, [this] { carryToClient(); });
}

SlowLine::~SlowLine()
{
    close(m_server);
}

void SlowLine::connectToServer(quint16 port)
{
    m_server = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    // Both options have to be set before connecting, since the segment size and the scale of the
    // window are settled in the TCP handshake.
    setsockopt(m_server, IPPROTO_TCP, TCP_MAXSEG, &SegmentSize, sizeof SegmentSize);
    setsockopt(m_server, SOL_SOCKET, SO_RCVBUF, &ReceiveBufferSize, sizeof ReceiveBufferSize);
    const sockaddr_in address{AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}, {}};
    if (connect(m_server, reinterpret_cast<const sockaddr*>(&address), sizeof address) < 0)
        qFatal("The slow line does not reach the server.");
}

void SlowLine::carryToServer()
{
    const QByteArray bytes = m_client->readAll();
    if (send(m_server, bytes.data(), bytes.size(), MSG_NOSIGNAL) != bytes.size())
        qFatal("The slow line has lost the server.");
}

void SlowLine::carryToClient()
{
    // The allowance follows the time that really passed: at 500,000 bytes a second a tick of 10 ms
    // may carry 5,000 bytes, and one that comes after 25 ms 12,500. What a tick leaves unused is
    // not saved up.
    QByteArray bytes(m_bytesPerSecond * m_sinceLastTick.restart() / 1'000, Qt::Uninitialized);
    // Must not wait, as that would stop the event loop. With nothing to fetch the result is
    // negative and the tick passes idly.
    const ssize_t size = recv(m_server, bytes.data(), bytes.size(), MSG_DONTWAIT);
    if (size > 0)
        m_client->write(bytes.first(size));
}
