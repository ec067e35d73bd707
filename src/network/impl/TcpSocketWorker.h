// The part of a TcpConnection that lives on a worker thread, with the socket. One half serves what comes in,
// the other what goes out. The worker itself gives both their turns, cuts off a client that has fallen
// silent, and closes the connection.
//
// The workers of a thread take short turns, so a client that floods delays the others by one turn. The whole
// road of a request, with all its bounds: docs/road-of-a-request.md.
//
// A worker stays until its connection asks it to close, so the connection may always call it.
#pragma once

#include "network/impl/MessageReceiver.h"
#include "network/impl/MessageSender.h"
#include "network/impl/RequestLane.h"

#include <QElapsedTimer>
#include <QHostAddress>
#include <QPointer>

class TcpSocketWorkerThread;
struct TcpConnectionTimeouts;

// The traffic of one connection, for the line that is logged at its end.
class TcpSocketWorkerStats
{
public:
    explicit TcpSocketWorkerStats(const QHostAddress& peerAddress);

    const QHostAddress& peerAddress() const { return m_peerAddress; }

    void onDataSent(qint64 size) { m_bytesSent += size; }
    void onDataReceived(qint64 size);
    qint64 millisSinceDataReceived() const { return m_uptime.elapsed() - m_uptimeAtLastDataMs; }

    QString toStringForLog() const;

private:
    QHostAddress m_peerAddress;
    QElapsedTimer m_uptime;
    qint64 m_uptimeAtLastDataMs = 0;
    qint64 m_bytesSent = 0;
    qint64 m_bytesReceived = 0;
};

class TcpSocketWorker : public QObject
{
public:
    // The public functions are for the main thread. This one takes the socket and moves to the given thread.
    TcpSocketWorker(QSslSocket* socket, TcpConnection* connection, TcpSocketWorkerThread* thread,
                    LongWorkScheduler* turns, MessageDecoder* decoder, MessageEncoder* encoder,
                    ConnectionMemory* memory, const TcpConnectionTimeouts& timeouts);
    ~TcpSocketWorker() override;

    void sendToClient(const client_server_protocol::OutgoingMessage& message);

    // One hand-over for each thread, however many the workers are.
    static void sendToClients(const QList<TcpSocketWorker*>& workers,
                              const client_server_protocol::OutgoingMessage& message);

    using Delivery = std::pair<TcpSocketWorker*, client_server_protocol::OutgoingMessage>;
    static void deliver(const QList<Delivery>& deliveries);

    RequestLane* lane() const { return m_lane.get(); }

    // From now on its client is no stranger.
    void onLoggedIn();

    // Sends what is still unsent, for a few seconds at most, and deletes itself.
    void closeAndDeleteLater();

private:
    void init();
    void scheduleTurn();
    void takeTurn();
    void write(const client_server_protocol::OutgoingMessage& message);
    void onLaneTakesBreak(const TcpConnection* connection);

    bool isConnected() const;
    void goOnClosing();
    void onSocketDisconnectedFromHost();
    void onReceived(qint64 size);
    void onSilence();
    void whenEndingTimeIsUp(const std::function<void()>& giveUp);
    void cutOff();

    QSslSocket* const m_socket;
    const QPointer<TcpConnection> m_connection;
    TcpSocketWorkerThread* const m_thread;
    const int m_endingTimeoutMs;
    TcpSocketWorkerStats m_stats;
    const std::shared_ptr<LogBudget> m_logBudget;
    const std::shared_ptr<RequestLane> m_lane;
    MessageSender m_sender;
    MessageReceiver m_receiver;
    GreenTimer m_silenceTimer{this};

    bool m_isTurnScheduled = false;
    bool m_hasSecondChance = false; // to break its silence
    bool m_isClosing = false;
};
