#include "network/impl/TcpSocketWorker.h"

#include "client_server_protocol/messages/Login.h"
#include "common/LogBudget.h"
#include "network/NetworkUtil.h"
#include "network/TcpConnectionPool.h"
#include "network/impl/TcpSocketWorkerThread.h"

#include <QSslSocket>

using namespace client_server_protocol;

namespace {

// What the socket reads ahead, and so about the most that one turn receives.
constexpr qint64 ReadBufferSize = 128 * 1024;

// The weight of frames that one turn decodes, and that may wait for the main thread: a large message or 256
// small ones, which is enough for a burst of writes to share its commits.
constexpr qint64 WeightLimit = 1024 * 1024;
constexpr qint64 LeastWeight = WeightLimit / 256;
constexpr qint64 WeightToReadAgain = WeightLimit / 2;

// A client may leave one frame of the largest size unread. While more answers than that wait for him, so do
// his next requests: theirs would only fill the backlog, and what no longer fits there is lost.
constexpr qint64 MaxUnreadSize = DataFrame::HeaderSize + DataFrame::MaxPayloadSize;

// More than a timer is ever off by on a machine that is merely busy.
constexpr qint64 MaxTimerErrorMs = 1000;

// A turn encodes one message, and more only within this time.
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

TcpSocketWorker::TcpSocketWorker(QSslSocket* socket, TcpConnection* connection, TcpSocketWorkerThread* thread,
                                 MessageDecoder* decoder, MessageEncoder* encoder,
                                 StrangerMemory* strangerMemory, const TcpConnectionTimeouts& timeouts)
    : m_socket(socket),
      m_connection(connection),
      m_thread(thread),
      m_decoder(decoder),
      m_encoder(encoder),
      m_endingTimeoutMs(timeouts.endingMs),
      m_lane(std::make_shared<RequestLane>(thread->mainMailbox(),
                                           [this, connection = m_connection] {
                                               if (connection)
                                                   onLaneTakesBreak(connection);
                                           })),
      m_writer(socket),
      m_stats(socket->peerAddress()),
      m_logBudget(std::make_shared<LogBudget>(socket->peerAddress().toString())),
      m_strangerShare(std::in_place, strangerMemory)
{
    m_socket->setParent(this);
    m_silenceTimer.setSingleShot(true);
    m_silenceTimer.setInterval(timeouts.pingMs);
    m_standstillTimer.setSingleShot(true);
    m_standstillTimer.setInterval(timeouts.pingMs);
    m_thread->adopt(this, [this] { init(); });
}

TcpSocketWorker::~TcpSocketWorker()
{
    if (m_heavyFrame)
        m_heavyFrame->cancel();
    if (m_slowEncoding)
        m_slowEncoding->cancel();
    m_socket->disconnect(this);
    delete m_socket;
    qDebug() << "Destroyed;" << m_stats.toStringForLog();
}

void TcpSocketWorker::sendToClient(const OutgoingMessage& message)
{
    m_thread->mailbox()->post([this, message] { write(message); });
}

void TcpSocketWorker::sendToClients(const QList<TcpSocketWorker*>& workers, const OutgoingMessage& message)
{
    QHash<TcpSocketWorkerThread*, QList<TcpSocketWorker*>> workersByThread;
    for (TcpSocketWorker* worker : workers)
        workersByThread[worker->m_thread].append(worker);

    for (auto group = workersByThread.cbegin(); group != workersByThread.cend(); ++group) {
        group.key()->mailbox()->post([receivers = group.value(), message] {
            for (TcpSocketWorker* worker : receivers)
                worker->write(message);
        });
    }
}

void TcpSocketWorker::deliver(const QList<Delivery>& deliveries)
{
    QHash<TcpSocketWorkerThread*, QList<Delivery>> deliveriesByThread;
    for (const Delivery& delivery : deliveries)
        deliveriesByThread[delivery.first->m_thread].append(delivery);

    for (auto group = deliveriesByThread.cbegin(); group != deliveriesByThread.cend(); ++group) {
        group.key()->mailbox()->post([ofThread = group.value()] {
            for (const auto& [worker, message] : ofThread)
                worker->write(message);
        });
    }
}

void TcpSocketWorker::onLoggedIn()
{
    m_thread->mailbox()->post([this] { m_strangerShare.reset(); });
}

void TcpSocketWorker::closeAndDeleteLater()
{
    m_thread->mailbox()->post([this] {
        m_isClosing = true;
        whenEndingTimeIsUp([this] { deleteLater(); });
        scheduleTurn();
    });
}

void TcpSocketWorker::init()
{
    m_socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    m_socket->setReadBufferSize(ReadBufferSize);
    connect(m_socket, &QSslSocket::readyRead, this, &TcpSocketWorker::scheduleTurn);
    connect(m_socket, &QSslSocket::disconnected, this, &TcpSocketWorker::onSocketDisconnectedFromHost);
    connect(m_socket, &QSslSocket::encryptedBytesWritten, this, [this] {
        if (!m_writer.isEmpty())
            scheduleTurn();
    });
    connect(&m_silenceTimer, &GreenTimer::timeout, this, &TcpSocketWorker::onSilence);
    connect(&m_standstillTimer, &GreenTimer::timeout, this, &TcpSocketWorker::onStandstill);
    m_silenceTimer.start();

    // No signal will come for what has happened to the socket on its way here.
    scheduleTurn();
    if (!isConnected())
        onSocketDisconnectedFromHost();
}

void TcpSocketWorker::scheduleTurn()
{
    if (std::exchange(m_isTurnScheduled, true))
        return;
    m_thread->mailbox()->postFollowUp([worker = QPointer(this)] {
        if (worker)
            worker->takeTurn();
    });
}

void TcpSocketWorker::takeTurn()
{
    m_isTurnScheduled = false;
    const LogBudget::Scope logScope(m_logBudget.get());
    encodeMessages();
    flush();
    if (m_isClosing)
        goOnClosing();
    else
        readMessages();
    cutOffIfStrangersHoldTooMuch();
}

// Runs on the main thread. The mark takes the way of the answers, which may be waiting for a commit.
void TcpSocketWorker::onLaneTakesBreak(const TcpConnection* connection)
{
    connection->afterCommit([this] { m_thread->mailbox()->post([this] { write(EndOfBreak()); }); });
}

void TcpSocketWorker::write(const Outgoing& outgoing)
{
    m_unencoded.enqueue(outgoing);
    scheduleTurn();
}

void TcpSocketWorker::encodeMessages()
{
    const QDeadlineTimer end(EncodingTimeMs);
    while (!m_unencoded.isEmpty() && !m_slowEncoding) {
        const auto* message = std::get_if<OutgoingMessage>(&m_unencoded.head());
        if (message && isConnected() && message->isSlowToEncode(m_compression))
            return encodeFirstAside();
        passFirstOn();
        if (!m_unencoded.isEmpty() && end.hasExpired())
            return scheduleTurn();
    }
}

void TcpSocketWorker::encodeFirstAside()
{
    m_slowEncoding = new QFutureWatcher<void>(this);
    connect(m_slowEncoding, &QFutureWatcherBase::finished, this, [this] {
        std::exchange(m_slowEncoding, nullptr)->deleteLater();
        scheduleTurn();
        const LogBudget::Scope logScope(m_logBudget.get());
        passFirstOn();
    });
    m_slowEncoding->setFuture(
        m_encoder->encodeAside(std::get<OutgoingMessage>(m_unencoded.head()), m_compression));
}

void TcpSocketWorker::passFirstOn()
{
    const Outgoing outgoing = m_unencoded.dequeue();
    const auto* message = std::get_if<OutgoingMessage>(&outgoing);
    if (!message) {
        m_isBreakOver = true;
    } else if (isConnected()) {
        m_writer.append(message->frame(m_compression), kindOf(message->message()));
    }
}

void TcpSocketWorker::flush()
{
    const qint64 sentSize = isConnected() ? m_writer.flush() : 0;
    m_stats.onDataSent(sentSize);

    if (m_isBreakOver && (!isConnected() || m_writer.unwrittenAnswerSize() <= MaxUnreadSize)) {
        m_isBreakOver = false;
        m_lane->endBreak();
    }

    // An answer of which a part is unread counts whole above. Whoever is held back for one is behind.
    const bool isBehind = m_isBreakOver || m_writer.backlogSize() > MaxUnreadSize;
    const bool wasBehind = std::exchange(m_isBehind, isConnected() && isBehind);
    if (m_isBehind && (sentSize > 0 || !wasBehind))
        m_standstillTimer.start();
    else if (wasBehind && !m_isBehind)
        m_standstillTimer.stop();
}

void TcpSocketWorker::readMessages()
{
    qint64 weightLeft = WeightLimit;
    bool hasReceived = false;
    while (mayTakeFrames()) {
        m_heavyMessageWeight = 0;
        if (weightLeft <= 0)
            return scheduleTurn();

        if (const DataFrame frame = m_reader.takeFrame(); !frame.isNull()) {
            const qint64 weight = qMax(MessageDecoder::weightOf(frame), LeastWeight);
            weightLeft -= weight;
            decode(frame, weight);
        } else if (m_reader.isHopeless()) {
            qCritical() << "Too much data without a valid DataFrame; peer:" << m_stats.peerAddress();
            return cutOff();
        } else if (m_socket->bytesAvailable() == 0) {
            if (!isConnected())
                reportDisconnect();
            else if (m_reader.isWaitingForRest())
                NetworkUtil::acknowledgeNow(*m_socket);
            return;
        } else if (std::exchange(hasReceived, true)) {
            return scheduleTurn();
        } else {
            receiveBytes();
        }
    }
}

// Whatever ends the pause schedules a turn.
bool TcpSocketWorker::mayTakeFrames() const
{
    return !m_isDisconnectReported && !m_heavyFrame && m_weightWaitingForMainThread < WeightLimit;
}

void TcpSocketWorker::receiveBytes()
{
    const QByteArray bytes = m_socket->read(m_socket->bytesAvailable());
    m_stats.onDataReceived(bytes.size());
    m_reader.append(bytes);
    m_hasSecondChance = false;
    if (isConnected())
        m_silenceTimer.start();
}

void TcpSocketWorker::decode(const DataFrame& frame, qint64 weight)
{
    if (!MessageDecoder::isHeavy(frame))
        return onNetworkMessageCreated(MessageDecoder::decode(frame), weight);

    m_heavyFrameSize = frame.data().size();
    m_heavyFrame = new QFutureWatcher<MessageDecoder::Result>(this);
    connect(m_heavyFrame, &QFutureWatcherBase::finished, this, [this, weight] {
        const MessageDecoder::Result message = m_heavyFrame->result();
        m_heavyFrameSize = 0;
        m_heavyMessageWeight = message ? weight : 0;
        cutOffIfStrangersHoldTooMuch();
        onNetworkMessageCreated(message, weight);
        std::exchange(m_heavyFrame, nullptr)->deleteLater();
        scheduleTurn();
    });
    const auto priority = m_strangerShare ? MessageDecoder::Stranger : MessageDecoder::LoggedIn;
    m_heavyFrame->setFuture(m_decoder->decodeAside(frame, priority, m_logBudget));
}

void TcpSocketWorker::onNetworkMessageCreated(const MessageDecoder::Result& message, qint64 weight)
{
    if (!message || m_isDisconnectReported)
        return;

    // Decided here, so that the answer to the handshake already has the form that the handshake allows.
    if (const auto* handshake = message->as<HandshakeRequest>()) {
        const bool readsCompressed =
            handshake->networkMessageTypesSupportedByClient().contains(NetworkMessageType::CompressionMark);
        m_compression = readsCompressed ? Compression::Allowed : Compression::Forbidden;
    }

    // A hundred watchers confirm each frame of a camera. Only the next frame needs to know. A stranger,
    // though, is answered that he has no business here.
    const qint64 weightBefore = m_weightWaitingForMainThread.fetch_add(weight);
    const bool canWait = message->type() == NetworkMessageType::SvcVideoFrameEventConfirmationCommand
                         && !m_strangerShare && weightBefore < WeightToReadAgain;

    // There will be no answer for the acknowledgement to go with, and the client's next request may wait for
    // it.
    if (!canWait && !message->isRequest())
        NetworkUtil::acknowledgeNow(*m_socket);

    const auto post = canWait ? &RequestLane::postUnhurried : &RequestLane::post;
    (*m_lane.*post)([this, connection = m_connection, message, weight] {
        if (!connection)
            return;
        onMessageTakenByMainThread(weight);
        emit connection->networkMessage(*message, connection);
    });
}

// Runs on the main thread.
void TcpSocketWorker::onMessageTakenByMainThread(qint64 weight)
{
    const qint64 before = m_weightWaitingForMainThread.fetch_sub(weight);
    if (before >= WeightToReadAgain && before - weight < WeightToReadAgain)
        m_thread->mailbox()->post([this] { scheduleTurn(); });
}

void TcpSocketWorker::cutOffIfStrangersHoldTooMuch()
{
    if (!m_strangerShare || m_isDisconnectReported
        || m_strangerShare->resize(m_reader.heldSize() + m_heavyFrameSize + m_heavyMessageWeight
                                   + m_writer.backlogSize()))
        return;
    qWarning() << "Too much data of clients that have not logged in; peer:" << m_stats.peerAddress();
    cutOff();
}

bool TcpSocketWorker::isConnected() const
{
    return m_socket->state() == QAbstractSocket::ConnectedState;
}

void TcpSocketWorker::goOnClosing()
{
    // Closing with unread input resets the connection, which can destroy the last answer on its way.
    if (const qint64 unread = m_socket->bytesAvailable())
        m_socket->skip(unread);

    if (isConnected() && m_unencoded.isEmpty() && m_writer.isEmpty())
        m_socket->disconnectFromHost();
    if (m_socket->state() == QAbstractSocket::UnconnectedState)
        deleteLater();
}

// The connection hears of it after the messages that came before.
void TcpSocketWorker::onSocketDisconnectedFromHost()
{
    qDebug() << "Disconnected From Host; peer:" << m_stats.peerAddress();
    whenEndingTimeIsUp([this] { cutOff(); });
    scheduleTurn();
}

void TcpSocketWorker::onSilence()
{
    // Whoever is not being read cannot be heard. Nor could he while the machine slept: the timer is late
    // then, and ahead of the bytes that have come meanwhile.
    const qint64 silenceMs = m_stats.millisSinceDataReceived();
    const bool isOnTime = qAbs(silenceMs - m_silenceTimer.interval()) < MaxTimerErrorMs;
    if (!mayTakeFrames() || (!isOnTime && !std::exchange(m_hasSecondChance, true)))
        return m_silenceTimer.start();

    qDebug() << "Ping timeout; timeout:" << silenceMs << ", peer:" << m_stats.peerAddress();
    cutOff();
}

// Whoever takes nothing while megabytes wait for him will not catch up, however often he pings.
void TcpSocketWorker::onStandstill()
{
    qWarning() << "The client has stopped reading; unread bytes:" << m_writer.backlogSize()
               << ", peer:" << m_stats.peerAddress();
    cutOff();
}

void TcpSocketWorker::whenEndingTimeIsUp(const std::function<void()>& giveUp)
{
    m_silenceTimer.stop();
    auto* timer = new GreenTimer(this);
    timer->setSingleShot(true);
    connect(timer, &GreenTimer::timeout, this, giveUp);
    timer->start(m_endingTimeoutMs);
}

void TcpSocketWorker::cutOff()
{
    m_socket->abort();
    reportDisconnect();
}

void TcpSocketWorker::reportDisconnect()
{
    if (std::exchange(m_isDisconnectReported, true))
        return;
    m_lane->post([connection = m_connection] {
        if (connection)
            emit connection->disconnectedFromHost(connection);
    });
}
