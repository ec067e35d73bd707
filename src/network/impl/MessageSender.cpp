#include "network/impl/MessageSender.h"

#include "client_server_protocol/Response.h"
#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Video.h"
#include "common/LogBudget.h"
#include "network/impl/MessageEncoder.h"
#include "network/impl/RequestLane.h"
#include "serialization/DataFrame.h"

#include <QDeadlineTimer>
#include <QSslSocket>

using namespace client_server_protocol;

namespace {

// No client accepts a larger one.
constexpr qint64 MaxFrameSize = DataFrame::HeaderSize + DataFrame::MaxPayloadSize;

// While more answers than this are unread, the client's next requests are not served: their answers would
// fill the backlog until some no longer fit and are lost.
constexpr qint64 MaxUnreadSize = MaxFrameSize;

// A turn goes on encoding for so long. It always encodes one message.
constexpr int EncodingTimeMs = 1;

using Kind = FrameWriter::Kind;

Kind kindOf(const NetworkMessage& message)
{
    switch (message.type().value()) {
    case NetworkMessageType::CameraSnapshotBroadcast:
    case NetworkMessageType::ScreenVideoFrameEvent: // its viewers ask for a key frame when they need one
        return Kind::Video;
    case NetworkMessageType::SvcVideoFrameEvent:
        return message.as<SvcVideoFrameEvent>()->svcVideoFrame().m_isKeyFrame ? Kind::VideoKeyFrame
                                                                              : Kind::Video;
    case NetworkMessageType::VideoFrameEvent:
        return message.as<VideoFrameEvent>()->videoFrame().m_isKeyFrame ? Kind::VideoKeyFrame : Kind::Video;

    // Without the key the client neither hears nor is heard until the next one, an hour later.
    case NetworkMessageType::UdpCryptKeyChangedEvent:
        return Kind::Vital;
    default:
        return message.isResponse() ? Kind::Answer : Kind::Event;
    }
}

} // namespace

MessageSender::MessageSender(QSslSocket* socket, RequestLane* lane, MessageEncoder* encoder,
                             std::shared_ptr<LogBudget> logBudget, int standstillTimeoutMs, QObject* parent)
    : QObject(parent),
      m_socket(socket),
      m_lane(lane),
      m_encoder(encoder),
      m_logBudget(std::move(logBudget)),
      m_writer(socket)
{
    m_standstillTimer.setSingleShot(true);
    m_standstillTimer.setInterval(standstillTimeoutMs);
    connect(&m_standstillTimer, &GreenTimer::timeout, this, &MessageSender::onStandstill);
}

MessageSender::~MessageSender()
{
    if (m_slowEncoding)
        m_slowEncoding->cancel();
}

bool MessageSender::isConnected() const
{
    return m_socket->state() == QAbstractSocket::ConnectedState;
}

qint64 MessageSender::takeTurn()
{
    const qint64 writtenSizeBefore = m_writer.writtenSize();
    encodeMessages();
    if (isConnected())
        m_writer.flush();
    const qint64 sentSize = m_writer.writtenSize() - writtenSizeBefore;

    if (m_backlogEndAtLoss && m_writer.writtenSize() >= *m_backlogEndAtLoss)
        orderToSynchronise();

    const bool hasReadEnough = !isConnected() || m_writer.unwrittenAnswerSize() <= MaxUnreadSize;
    if (m_isEndOfBreakDue && hasReadEnough) {
        m_isEndOfBreakDue = false;
        m_lane->endBreak();
    }
    watchForStandstill(sentSize > 0);
    return sentSize;
}

void MessageSender::encodeMessages()
{
    const QDeadlineTimer end(EncodingTimeMs);
    while (!m_unencoded.isEmpty() && !m_slowEncoding) {
        const auto* message = std::get_if<OutgoingMessage>(&m_unencoded.head());
        if (message && isConnected() && m_encoder->isSlowToEncode(*message, m_compression))
            return encodeFirstAside();
        passFirstOn();
        if (!m_unencoded.isEmpty() && end.hasExpired())
            return emit turnNeeded();
    }
}

void MessageSender::encodeFirstAside()
{
    m_slowEncoding = new QFutureWatcher<WaitingFrame>(this);
    connect(m_slowEncoding, &QFutureWatcherBase::finished, this, [this] {
        const QFuture<WaitingFrame> frame = m_slowEncoding->future();
        std::exchange(m_slowEncoding, nullptr)->deleteLater();
        emit turnNeeded();
        const LogBudget::Scope logScope(m_logBudget.get());
        passFirstOn(frame.resultCount() > 0 ? std::optional(frame.result()) : std::nullopt);
    });
    m_slowEncoding->setFuture(
        m_encoder->encodeAside(std::get<OutgoingMessage>(m_unencoded.head()), m_compression));
}

void MessageSender::passFirstOn(const std::optional<WaitingFrame>& frame)
{
    const Outgoing outgoing = m_unencoded.dequeue();
    const auto* message = std::get_if<OutgoingMessage>(&outgoing);
    if (!message)
        m_isEndOfBreakDue = true;
    else if (isConnected())
        passOn(message->message(), frame ? *frame : m_encoder->encode(*message, m_compression));
}

void MessageSender::passOn(const NetworkMessage& message, const WaitingFrame& frame)
{
    const Kind kind = kindOf(message);
    const bool isTooLarge = frame.size() > MaxFrameSize;
    if (!isTooLarge && m_writer.tryAppend(frame, kind))
        return;
    if (FrameWriter::isVideo(kind))
        return;

    if (isTooLarge)
        qCritical() << "Unable to send networkMessage to client because it exceeds the frame limit; bytes:"
                    << frame.size();
    else
        qCritical() << "Unable to send networkMessage to client because m_outBuffer is full.";

    if (message.isResponse()) {
        const QString reason = isTooLarge ? "The answer is too large to be sent: "
                                          : "Too much is waiting to be sent before the answer: ";
        const OutgoingMessage failure(
            static_cast<const Response&>(message).toFailure(reason + message.type().name()));
        m_writer.append(failure.frame(m_compression), Kind::Answer);
    }

    // An answer that is too large would be so again after the client has synchronised.
    if (!isTooLarge || !message.isResponse())
        m_backlogEndAtLoss = m_backlogEndAtLoss.value_or(m_writer.appendedSize());
}

// When all that was waiting at the loss has gone out there is room for what the client will ask for. The
// order comes behind whatever was lost until then. Whoever goes on losing is told once for each full backlog.
void MessageSender::orderToSynchronise()
{
    m_backlogEndAtLoss.reset();
    const OutgoingMessage order = DataSyncRequiredEvent(/*isNull=*/false);
    m_writer.append(order.frame(m_compression), Kind::Event);
    emit turnNeeded();
}

void MessageSender::watchForStandstill(bool hasSent)
{
    // A client is also behind when his lane cannot end its break, even if his backlog is small: for the break
    // an answer counts whole until the socket has taken all of it, for the backlog only what is left of it.
    const bool isBehind = m_isEndOfBreakDue || m_writer.backlogSize() > MaxUnreadSize;
    const bool wasBehind = std::exchange(m_isClientBehind, isConnected() && isBehind);
    if (m_isClientBehind && (hasSent || !wasBehind))
        m_standstillTimer.start();
    else if (wasBehind && !m_isClientBehind)
        m_standstillTimer.stop();
}

// A client that takes nothing while megabytes wait for him will not catch up, however often he pings.
void MessageSender::onStandstill()
{
    qWarning() << "The client has stopped reading; unread bytes:" << m_writer.backlogSize()
               << ", peer:" << m_socket->peerAddress();
    emit clientGivenUp();
}
