// The half of a connection that serves what comes in: bytes into frames, frames into messages, and these
// through the client's lane to the main thread. While too much waits there the socket is not read, and TCP
// makes the client wait as well. So does a large request for which there is no room in memory.
//
// It also charges a client that has not logged in for the memory that he takes in both directions.
#pragma once

#include "common/GreenTimer.h"
#include "network/impl/ConnectionMemory.h"
#include "network/impl/FrameReader.h"
#include "network/impl/MessageDecoder.h"

#include <QFutureWatcher>
#include <QPointer>

#include <atomic>
#include <optional>

class MessageSender;
class QSslSocket;
class RequestLane;
class TcpConnection;
class TcpSocketWorkerThread;

class MessageReceiver : public QObject
{
    Q_OBJECT

public:
    // What the socket reads ahead, and so about the most that one turn receives.
    static constexpr qint64 ReadBufferSize = 128 * 1024;

    // The thread is the socket's.
    MessageReceiver(QSslSocket* socket, TcpConnection* connection, TcpSocketWorkerThread* thread,
                    RequestLane* lane, MessageSender* sender, MessageDecoder* decoder,
                    ConnectionMemory* memory, std::shared_ptr<LogBudget> logBudget, QObject* parent);
    ~MessageReceiver() override;

    // Reads a part of what has come.
    void takeTurn();

    // Whether the socket is not being read. Whatever ends that also calls for a turn.
    bool isPaused() const;

    // From now on the client is no stranger.
    void onLoggedIn() { m_strangerShare.reset(); }
    void giveUpOnGreedyStranger();

    // Tells the connection, once and after all messages so far, that its client has gone. No message follows.
    void reportDisconnect();

signals:
    void turnNeeded();
    void received(qint64 size);
    void clientGivenUp();

private:
    bool needsRoomToArrive() const;
    void receiveBytes();
    void waitForRoom(RequestMemory* memory, qint64 size, const RequestMemory::OnRoom& onRoom);
    void decode(const DataFrame& frame, qint64 weight);
    void decodeAside(const DataFrame& frame, qint64 weight);
    void onNetworkMessageCreated(const MessageDecoder::Message& message, qint64 weight);
    void onMessageTakenByMainThread(qint64 weight);

    QSslSocket* const m_socket;
    const QPointer<TcpConnection> m_connection; // followed on the main thread only
    TcpSocketWorkerThread* const m_thread;
    RequestLane* const m_lane;
    MessageSender* const m_sender;
    MessageDecoder* const m_decoder;
    ConnectionMemory* const m_memory;
    const std::shared_ptr<LogBudget> m_logBudget;

    FrameReader m_reader;
    QFutureWatcher<MessageDecoder::Result>* m_heavyFrame = nullptr;
    qint64 m_heavyFrameSize = 0;     // while it is being decoded
    qint64 m_heavyMessageWeight = 0; // from then until the main thread has the message
    std::atomic<qint64> m_weightWaitingForMainThread = 0;
    std::optional<StrangerMemory::Share> m_strangerShare;

    // For the next large request of a member.
    bool m_hasHadTurn = false;
    bool m_isWaitingForRoom = false;
    RequestMemory::Room m_arrivalRoom;
    RequestMemory::Room m_workRoom;
    GreenTimer m_arrivalTimer{this};
    bool m_isArrivingSlowly = false;

    bool m_isDisconnectReported = false;
};
