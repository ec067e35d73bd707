// The half of a TcpConnection that lives on a worker thread and does the byte work: frames into messages,
// messages into frames, and cutting off a client that has fallen silent.
//
// The workers of a thread take short turns, so a client that floods delays the others by one turn. While too
// many of its messages wait for the main thread its socket is not read, and TCP makes it wait as well.
//
// A worker stays until its connection asks it to close, so the connection may always call it.
#pragma once

#include "client_server_protocol/OutgoingMessage.h"
#include "common/GreenTimer.h"
#include "network/impl/FrameReader.h"
#include "network/impl/FrameWriter.h"
#include "network/impl/MessageDecoder.h"
#include "network/impl/MessageEncoder.h"
#include "network/impl/RequestLane.h"
#include "network/impl/StrangerMemory.h"
#include "network/impl/TcpSocketWorkerStats.h"

#include <QFutureWatcher>
#include <QPointer>

#include <atomic>
#include <optional>
#include <variant>

class TcpConnection;
class TcpSocketWorkerThread;
struct TcpConnectionTimeouts;

class TcpSocketWorker : public QObject
{
public:
    // The public functions are for the main thread. This one takes the socket and moves to the given thread.
    TcpSocketWorker(QSslSocket* socket, TcpConnection* connection, TcpSocketWorkerThread* thread,
                    MessageDecoder* decoder, MessageEncoder* encoder, StrangerMemory* strangerMemory,
                    const TcpConnectionTimeouts& timeouts);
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

    // Stands among the messages: the lane's break is over when all before it are encoded.
    struct EndOfBreak
    {
    };
    using Outgoing = std::variant<EndOfBreak, client_server_protocol::OutgoingMessage>;
    void onLaneTakesBreak(const TcpConnection* connection);
    void write(const Outgoing& outgoing);
    void encodeMessages();
    void encodeFirstAside();
    void passFirstOn();

    void flush();

    void readMessages();
    bool mayTakeFrames() const;
    void receiveBytes();
    void decode(const DataFrame& frame, qint64 weight);
    void onNetworkMessageCreated(const MessageDecoder::Result& message, qint64 weight);
    void onMessageTakenByMainThread(qint64 weight);

    void cutOffIfStrangersHoldTooMuch();

    bool isConnected() const;
    void goOnClosing();
    void onSocketDisconnectedFromHost();
    void onSilence();
    void onStandstill();
    void whenEndingTimeIsUp(const std::function<void()>& giveUp);
    void cutOff();
    void reportDisconnect();

    QSslSocket* const m_socket;
    const QPointer<TcpConnection> m_connection; // followed on the main thread only
    TcpSocketWorkerThread* const m_thread;
    MessageDecoder* const m_decoder;
    MessageEncoder* const m_encoder;
    const int m_endingTimeoutMs;

    FrameReader m_reader;
    const std::shared_ptr<RequestLane> m_lane;
    QQueue<Outgoing> m_unencoded;
    QFutureWatcher<void>* m_slowEncoding = nullptr; // of the first of them; the others wait
    FrameWriter m_writer;
    TcpSocketWorkerStats m_stats;
    const std::shared_ptr<LogBudget> m_logBudget;
    GreenTimer m_silenceTimer{this};
    GreenTimer m_standstillTimer{this};
    QFutureWatcher<MessageDecoder::Result>* m_heavyFrame = nullptr;
    qint64 m_heavyFrameSize = 0;     // while it is being decoded
    qint64 m_heavyMessageWeight = 0; // from then until the main thread has the message
    std::optional<StrangerMemory::Share> m_strangerShare;
    std::atomic<qint64> m_weightWaitingForMainThread = 0;

    client_server_protocol::Compression m_compression = client_server_protocol::Compression::Forbidden;
    bool m_isTurnScheduled = false;
    bool m_isBreakOver = false;     // as soon as the client has read enough
    bool m_isBehind = false;        // the client has to read before it is served on
    bool m_hasSecondChance = false; // to break its silence
    bool m_isDisconnectReported = false;
    bool m_isClosing = false;
};
