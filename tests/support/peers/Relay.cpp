/*
 * Forwards bytes between clients and a peer on localhost, giving each accepted connection its own
 * socket to the peer. What a client says goes through at once; what the peer says goes through
 * pass(), which may leave it unread.
 */
#include "support/peers/Relay.h"

#include "support/Require.h"

Relay::Relay(quint16 peerPort)
{
    require(m_server.listen(QHostAddress::LocalHost), "The relay cannot listen.");

    QObject::connect(&m_server, &QTcpServer::newConnection, [=, this] {
        QTcpSocket* client = m_server.nextPendingConnection();
        auto* peer = new QTcpSocket(client);
        // The list never moves its elements, so the reference captured below stays good when more
        // connections come.
        Line& line = m_lines.emplace_back(client, peer);
        QObject::connect(client, &QTcpSocket::readyRead, [=] { peer->write(client->readAll()); });
        QObject::connect(client, &QTcpSocket::disconnected, peer, &QTcpSocket::disconnectFromHost);
        QObject::connect(peer, &QTcpSocket::readyRead, [&line, this] { pass(line); });
        peer->connectToHost(QHostAddress::LocalHost, peerPort);
    });
}

bool Relay::isHoldingBack() const
{
    return !m_mayPass && std::ranges::any_of(m_lines, [](const Line& line) {
        return line.m_peer->bytesAvailable() > 0;
    });
}

void Relay::letGo()
{
    // The flag must change first, or pass() would return at once.
    m_mayPass = true;
    for (Line& line : m_lines)
        pass(line);
}

void Relay::pass(Line& line)
{
    if (!m_mayPass)
        return;
    const QByteArray bytes = line.m_peer->readAll();
    line.m_byteCount += bytes.size();
    // With a limit of 100, pieces of 60 and 50 bytes make 110: the first gets through, the second
    // is dropped whole.
    if (line.m_byteCount > m_byteLimit)
        line.m_client->abort();
    else
        line.m_client->write(bytes);
}
