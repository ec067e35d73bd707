#include "network/impl/MessageSender.h"

#include "common/LogBudget.h"
#include "network/impl/MessageEncoder.h"
#include "network/impl/RequestLane.h"
#include "serialization/DataFrame.h"

#include <QDeadlineTimer>
#include <QSslSocket>

using namespace client_server_protocol;

namespace {

// While more answers than this are unread, the client's next requests are not served: their answers would
// fill the backlog until some no longer fit and are lost. It is as much as the largest single answer.
constexpr qint64 MaxUnreadSize = DataFrame::HeaderSize + DataFrame::MaxPayloadSize;

// A turn goes on encoding for so long. It always encodes one message.
constexpr int EncodingTimeMs = 1;

FrameWriter::Kind kindOf(const NetworkMessage& message)
{
    switch (message.type().value()) {
    case NetworkMessageType::CameraSnapshotBroadcast:
    case NetworkMessageType::ScreenVideoFrameEvent:
    case NetworkMessageType::SvcVideoFrameEvent:
    case NetworkMessageType::VideoFrameEvent:
        return FrameWriter::Kind::Video;
    default:
        return message.isResponse() ? FrameWriter::Kind::Answer : FrameWriter::Kind::Event;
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
    encodeMessages();
    const qint64 sentSize = isConnected() ? m_writer.flush() : 0;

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
        if (message && isConnected() && message->isSlowToEncode(m_compression))
            return encodeFirstAside();
        passFirstOn();
        if (!m_unencoded.isEmpty() && end.hasExpired())
            return emit turnNeeded();
    }
}

void MessageSender::encodeFirstAside()
{
    m_slowEncoding = new QFutureWatcher<void>(this);
    connect(m_slowEncoding, &QFutureWatcherBase::finished, this, [this] {
        std::exchange(m_slowEncoding, nullptr)->deleteLater();
        emit turnNeeded();
        const LogBudget::Scope logScope(m_logBudget.get());
        passFirstOn();
    });
    m_slowEncoding->setFuture(
        m_encoder->encodeAside(std::get<OutgoingMessage>(m_unencoded.head()), m_compression));
}

void MessageSender::passFirstOn()
{
    const Outgoing outgoing = m_unencoded.dequeue();
    const auto* message = std::get_if<OutgoingMessage>(&outgoing);
    if (!message)
        m_isEndOfBreakDue = true;
    else if (isConnected())
        m_writer.append(message->frame(m_compression), kindOf(message->message()));
}

void MessageSender::watchForStandstill(bool hasSent)
{
    // A client whose requests are held back is behind, even if his backlog is small: an answer counts whole
    // there until the socket has taken all of it, and here only with what is left.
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
