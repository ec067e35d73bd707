// One client's connection as the main thread sees it: who is at the other end, and messages in both
// directions, each in its order. The socket itself is served on a worker thread.
//
// What is sent waits for the commit of the writes so far. Deleting a connection closes it, after what has
// been sent to it has gone out. A task of the commit queue must use deleteLater for that. Deleted at once,
// the connection would close its socket while messages for it still stand in the queue.
#pragma once

#include "client_server_protocol/OutgoingMessage.h"
#include "tasks/LongWorkScheduler.h"

#include <QHostAddress>
#include <QObject>

class TcpConnectionPool;
class TcpSocketWorker;

// What becomes of a message if the commit for which it waits fails.
enum class IfWritesLost {
    Send, // it tells of something that is not stored, such as a presence
    Drop, // it tells of those writes
};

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

    // False until the handshake.
    bool readsCompressed() const { return m_readsCompressed; }
    void setReadsCompressed(bool readsCompressed) { m_readsCompressed = readsCompressed; }

    // Empty until the connection is bound to a session, which happens once: further attempts are only logged.
    const QByteArray& userSessionId() const { return m_userSessionId; }
    void setUserSessionId(const QByteArray& userSessionId);

    // Whoever is heard in his turn has the time for it from this account.
    void setAccount(const LongWorkScheduler::Account& account);

    // Then nobody will get an answer, though what he has sent before is still coming.
    bool hasClientLeft() const { return m_hasClientLeft; }

    // Takes the binding back, for a login that could not be saved.
    void clearUserSessionId();

    // Returns at once. Any message converts to an OutgoingMessage, which copies it; for several connections
    // make that once.
    void sendToClient(const client_server_protocol::OutgoingMessage& message,
                      IfWritesLost ifLost = IfWritesLost::Send);

    // The same without the copy.
    void sendToClientWithDeletion(std::unique_ptr<client_server_protocol::NetworkMessage> message);

    // Around work that goes on for this client after its request was taken, on the thread pool or in slices.
    // While a few such are unfinished its next messages wait, so that no client can pile them up.
    void beginWorkAside();
    void endWorkAside();

    // None of this client's messages is delivered while the result lives, which may outlive the connection.
    [[nodiscard]] std::shared_ptr<void> holdBackMessages();

    // What the large request that is being delivered holds of the memory for all of them. Whoever answers it
    // keeps a copy until then. Null for a small one.
    const std::shared_ptr<void>& requestRoom() const { return m_requestRoom; }

signals:
    void userSessionIdSet(TcpConnection* connection);

    // The message lives as long as the emission.
    void networkMessage(const client_server_protocol::NetworkMessage& message, TcpConnection* connection);

    void disconnectedFromHost(TcpConnection* connection);
    void isAboutToBeDestroyed(TcpConnection* connection);

private:
    friend class MessageReceiver;
    friend class TcpConnectionList;
    friend class TcpConnectionPool;
    friend class TcpSocketWorker;

    TcpConnection(const QHostAddress& peerAddress, TcpConnectionPool* pool);

    // Hands work to the socket's thread, in order with all else that leaves the process.
    void afterCommit(std::function<void()> handOver, IfWritesLost ifLost = IfWritesLost::Send) const;

    TcpConnectionPool* const m_pool;
    QByteArray m_connectionId;
    QHostAddress m_peerAddress;
    int m_clientProtocolVersion = -1;
    bool m_readsCompressed = false;
    QByteArray m_userSessionId;
    bool m_hasClientLeft = false;
    std::shared_ptr<void> m_requestRoom;
    TcpSocketWorker* m_socketWorker = nullptr;
};
