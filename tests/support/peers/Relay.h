// Stands on the line to a peer, to hold back what that says, or to cut it short.
//
//     Relay relay(directory.options().m_hostPort.m_port);
//     relay.holdBack();
//     // ... a client asks the directory through relay.port() ...
//     ASSERT_TRUE(waitUntil([&] { return relay.isHoldingBack(); }));
//     relay.letGo();
#pragma once

#include <QTcpServer>
#include <QTcpSocket>

class Relay
{
public:
    explicit Relay(quint16 peerPort);

    quint16 port() const { return m_server.serverPort(); }

    void holdBack() { m_mayPass = false; }
    bool isHoldingBack() const;
    void letGo();

    // Of what the peer says on one connection. Then that ends.
    void cutAfter(qint64 byteCount) { m_byteLimit = byteCount; }

private:
    struct Line
    {
        QTcpSocket* m_client;
        QTcpSocket* m_peer;
        qint64 m_byteCount = 0;
    };

    void pass(Line& line);

    QTcpServer m_server;
    std::list<Line> m_lines;
    bool m_mayPass = true;
    qint64 m_byteLimit = std::numeric_limits<qint64>::max();
};
