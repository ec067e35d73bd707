// The half of a connection that serves what goes out: messages into frames, frames into the socket. It also
// ends the breaks of the client's lane, and notices a client that has stopped reading.
//
// Not every message can be sent. The client is told of whatever else than video he does not get: instead of
// an answer he gets a failure, and for events that are lost he is ordered to synchronise.
#pragma once

#include "client_server_protocol/OutgoingMessage.h"
#include "common/GreenTimer.h"
#include "network/impl/FrameWriter.h"

#include <QFutureWatcher>

#include <optional>
#include <variant>

class LogBudget;
class MessageEncoder;
class RequestLane;

class MessageSender : public QObject
{
    Q_OBJECT

public:
    MessageSender(QSslSocket* socket, RequestLane* lane, MessageEncoder* encoder,
                  std::shared_ptr<LogBudget> logBudget, int standstillTimeoutMs, QObject* parent);
    ~MessageSender() override;

    // Holds for what is encoded from now on.
    void setCompression(client_server_protocol::Compression compression) { m_compression = compression; }

    // These only queue. The caller sees to it that a turn follows.
    void append(const client_server_protocol::OutgoingMessage& message) { m_unencoded.enqueue(message); }
    void appendEndOfBreak() { m_unencoded.enqueue(EndOfBreak()); }

    // Encodes and writes a part of what waits, and gives the number of bytes that the socket has taken.
    qint64 takeTurn();

    bool isEmpty() const { return m_unencoded.isEmpty() && m_writer.isEmpty(); }
    bool hasUnwrittenFrames() const { return !m_writer.isEmpty(); }
    qint64 backlogSize() const { return m_writer.backlogSize(); }

signals:
    void turnNeeded();
    void clientGivenUp();

private:
    // Stands among the messages. When all before it are encoded, and the client has read enough of them, the
    // break of his lane is over.
    struct EndOfBreak
    {
    };
    using Outgoing = std::variant<EndOfBreak, client_server_protocol::OutgoingMessage>;

    bool isConnected() const;
    void encodeMessages();
    void encodeFirstAside();
    // Without a frame it is made here.
    void passFirstOn(const std::optional<WaitingFrame>& frame = {});
    void passOn(const client_server_protocol::NetworkMessage& message, const WaitingFrame& frame);
    void orderToSynchronise();
    void watchForStandstill(bool hasSent);
    void onStandstill();

    QSslSocket* const m_socket;
    RequestLane* const m_lane;
    MessageEncoder* const m_encoder;
    const std::shared_ptr<LogBudget> m_logBudget;

    client_server_protocol::Compression m_compression = client_server_protocol::Compression::Forbidden;
    QQueue<Outgoing> m_unencoded;
    QFutureWatcher<WaitingFrame>* m_slowEncoding = nullptr; // of the first of them; the others wait
    FrameWriter m_writer;
    std::optional<qint64> m_backlogEndAtLoss; // by the writer's appendedSize(), until the client is told
    GreenTimer m_standstillTimer{this};
    bool m_isEndOfBreakDue = false; // all is encoded, but the client has not read enough
    bool m_isClientBehind = false;
};
