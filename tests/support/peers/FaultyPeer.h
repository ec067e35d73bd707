// Peers that fail, whatever the protocol.
#pragma once

#include <QTcpServer>
#include <QTcpSocket>

// Accepts connections, gives the answers one by one as something arrives, and fails at what comes next.
class FaultyPeer
{
public:
    enum Fault { FallsSilent, HangsUp };

    explicit FaultyPeer(Fault fault, const QByteArrayList& answers = {});

    quint16 port() const { return m_server.serverPort(); }

    int acceptedCount() const { return m_acceptedCount; }
    int openCount() const;

private:
    QTcpServer m_server;
    int m_acceptedCount = 0;
};

// A port that refuses connections, and that nobody else can take meanwhile.
class ClosedPort
{
public:
    ClosedPort()
    {
        m_socket.bind(QHostAddress(QHostAddress::LocalHost), 0, QAbstractSocket::DontShareAddress);
    }

    quint16 port() const { return m_socket.localPort(); }

private:
    QTcpSocket m_socket;
};
