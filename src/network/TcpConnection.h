// One client's connection as the main thread sees it: who is at the other end, and messages in both
// directions, each in its order. The socket itself is served on a worker thread.
//
// Deleting a connection closes it, after what has been sent to it has gone out.
#pragma once

#include "client_server_protocol/OutgoingMessage.h"

#include <QHostAddress>
#include <QObject>

class TcpConnectionPool;
class TcpSocketWorker;

class TcpConnection : public QObject
{
    Q_OBJECT

public:
    ~TcpConnection() override;

    const QByteArray& connectionId() const { return m_connectionId; }
    const QHostAddress& peerAddress() const { return m_peerAddress; }

    // -1 until the handshake.
    int clientProtocolVersion() const { return m_clientProtocolVersion; }
    void setClientProtocolVersion(int version) { m_clientProtocolVersion = version; }

    // Empty until the connection is bound to a session, which happens once: further attempts are only logged.
    const QByteArray& userSessionId() const { return m_userSessionId; }
    void setUserSessionId(const QByteArray& userSessionId);

    // Returns at once. Any message converts to an OutgoingMessage, which copies it; for several connections
    // make that once.
    void sendToClient(const client_server_protocol::OutgoingMessage& message);

    // The same without the copy.
    void sendToClientWithDeletion(std::unique_ptr<client_server_protocol::NetworkMessage> message);

    // Around work that goes on for this client after its request was taken, on the thread pool or in slices.
    // While a few such are unfinished its next messages wait, so that no client can pile them up.
    void beginWorkAside();
    void endWorkAside();

signals:
    void userSessionIdSet(TcpConnection* connection);

    // The message lives as long as the emission.
    void networkMessage(const client_server_protocol::NetworkMessage& message, TcpConnection* connection);

    void disconnectedFromHost(TcpConnection* connection);
    void isAboutToBeDestroyed(TcpConnection* connection);

private:
    friend class TcpConnectionList;
    friend class TcpConnectionPool;

    TcpConnection(const QHostAddress& peerAddress, QObject* parent);

    QByteArray m_connectionId;
    QHostAddress m_peerAddress;
    int m_clientProtocolVersion = -1;
    QByteArray m_userSessionId;
    TcpSocketWorker* m_socketWorker = nullptr;
};
