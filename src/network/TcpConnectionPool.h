// Owns all connections of the binary protocol and the threads that serve them, finds them by their own id and
// by their session's, and repeats their signals. A connection goes when its client does, or when somebody
// deletes it.
#pragma once

#include "network/TcpConnectionList.h"
#include "tasks/LongWorkScheduler.h"

#include <QHash>

class CommitQueue;
struct ConnectionMemory;
class MessageDecoder;
class MessageEncoder;
class QSslSocket;
class TcpSocketWorkerThreadPool;

struct TcpConnectionTimeouts
{
    int pingMs = 45'000; // for how long a client may be silent

    // For the last bytes to go out, or for the last messages of a client that has gone to be read.
    int endingMs = 5'000;
};

class TcpConnectionPool : public QObject
{
    Q_OBJECT

public:
    TcpConnectionPool(CommitQueue* commitQueue, LongWorkScheduler* turns, QObject* parent = nullptr);

    // The connections that are left go without a signal, and without waiting for clients that do not read.
    ~TcpConnectionPool() override;

    // Takes the socket.
    void createConnection(QSslSocket* socket);

    // For later connections.
    void setTimeouts(const TcpConnectionTimeouts& timeouts) { m_timeouts = timeouts; }

    // What all connections without a session may hold together. One that asks for more is cut off.
    void setStrangerMemoryLimit(qint64 byteCount);

    // For tests: the same size for each of the other bounds in ConnectionMemory.
    void setRequestMemoryLimit(qint64 byteCount);

    // Nullptr if it has gone.
    TcpConnection* findConnectionByConnectionId(const QByteArray& connectionId) const;

    // The one bound last comes first.
    TcpConnectionList connectionsByUserSessionId(const QByteArray& userSessionId) const;

    int connectionCount() const { return int(m_connectionsByConnectionId.size()); }

signals:
    void connectionCreated(TcpConnection* connection);
    void userSessionIdSet(TcpConnection* connection);

    // The connection can still be found at the first of these, and no longer at the second.
    void connectionIsAboutToBeDestroyed(TcpConnection* connection);
    void connectionDestroyed();

    void networkMessage(const client_server_protocol::NetworkMessage& message, TcpConnection* connection);

private:
    friend class TcpConnection;
    void onUserSessionIdSet(TcpConnection* connection);
    void forgetBinding(TcpConnection* connection);
    void onConnectionIsAboutToBeDestroyed(TcpConnection* connection);

    CommitQueue* const m_commitQueue;
    LongWorkScheduler* const m_turns;
    QHash<QByteArray, TcpConnection*> m_connectionsByConnectionId;
    QHash<QByteArray, TcpConnectionList> m_connectionsByUserSessionId;
    TcpConnectionTimeouts m_timeouts;

    // In this order: the worker threads use the first three until they end.
    std::unique_ptr<ConnectionMemory> m_memory;
    std::unique_ptr<MessageDecoder> m_decoder;
    std::unique_ptr<MessageEncoder> m_encoder;
    std::unique_ptr<TcpSocketWorkerThreadPool> m_threads;
};
