#include "network/impl/MessageReceiver.h"

#include "client_server_protocol/messages/Login.h"
#include "network/NetworkUtil.h"
#include "network/TcpConnection.h"
#include "network/impl/MessageSender.h"
#include "network/impl/RequestLane.h"

#include <QSslSocket>

using namespace client_server_protocol;

namespace {

// The weight of frames that one turn decodes, and that may wait for the main thread: a large message or 256
// small ones, which is enough for a burst of writes to share its commits.
constexpr qint64 WeightLimit = 1024 * 1024;
constexpr qint64 LeastWeight = WeightLimit / 256;
constexpr qint64 WeightToReadAgain = WeightLimit / 2;

} // namespace

MessageReceiver::MessageReceiver(QSslSocket* socket, TcpConnection* connection, Mailbox* mailbox,
                                 RequestLane* lane, MessageSender* sender, MessageDecoder* decoder,
                                 StrangerMemory* strangerMemory, std::shared_ptr<LogBudget> logBudget,
                                 QObject* parent)
    : QObject(parent),
      m_socket(socket),
      m_connection(connection),
      m_mailbox(mailbox),
      m_lane(lane),
      m_sender(sender),
      m_decoder(decoder),
      m_logBudget(std::move(logBudget)),
      m_strangerShare(std::in_place, strangerMemory)
{
}

MessageReceiver::~MessageReceiver()
{
    if (m_heavyFrame)
        m_heavyFrame->cancel();
}

void MessageReceiver::takeTurn()
{
    qint64 weightLeft = WeightLimit;
    bool hasReceived = false;
    while (!isPaused()) {
        m_heavyMessageWeight = 0;
        if (weightLeft <= 0)
            return emit turnNeeded();

        if (const DataFrame frame = m_reader.takeFrame(); !frame.isNull()) {
            const qint64 weight = qMax(MessageDecoder::weightOf(frame), LeastWeight);
            weightLeft -= weight;
            decode(frame, weight);
        } else if (m_reader.isHopeless()) {
            qCritical() << "Too much data without a valid DataFrame; peer:" << m_socket->peerAddress();
            return emit clientGivenUp();
        } else if (m_socket->bytesAvailable() == 0) {
            if (m_socket->state() != QAbstractSocket::ConnectedState)
                reportDisconnect();
            else if (m_reader.isWaitingForRest())
                NetworkUtil::acknowledgeNow(*m_socket);
            return;
        } else if (std::exchange(hasReceived, true)) {
            return emit turnNeeded();
        } else {
            receiveBytes();
        }
    }
}

bool MessageReceiver::isPaused() const
{
    return m_isDisconnectReported || m_heavyFrame || m_weightWaitingForMainThread >= WeightLimit;
}

void MessageReceiver::receiveBytes()
{
    const QByteArray bytes = m_socket->read(m_socket->bytesAvailable());
    m_reader.append(bytes);
    emit received(bytes.size());
}

void MessageReceiver::decode(const DataFrame& frame, qint64 weight)
{
    if (MessageDecoder::isHeavy(weight))
        decodeAside(frame, weight);
    else if (const MessageDecoder::Result message = MessageDecoder::decode(frame, weight))
        onNetworkMessageCreated(*message, weight);
    else
        decodeAside(frame, MessageDecoder::greatestWeightOf(frame));
}

void MessageReceiver::decodeAside(const DataFrame& frame, qint64 weight)
{
    m_heavyFrameSize = frame.data().size();
    m_heavyFrame = new QFutureWatcher<MessageDecoder::Result>(this);
    connect(m_heavyFrame, &QFutureWatcherBase::finished, this, [this, frame, weight] {
        const MessageDecoder::Result message = m_heavyFrame->result();
        std::exchange(m_heavyFrame, nullptr)->deleteLater();
        if (!message)
            return decodeAside(frame, MessageDecoder::greatestWeightOf(frame));
        m_heavyFrameSize = 0;
        m_heavyMessageWeight = *message ? weight : 0;
        giveUpOnGreedyStranger();
        onNetworkMessageCreated(*message, weight);
        emit turnNeeded();
    });
    const auto priority = m_strangerShare ? MessageDecoder::Stranger : MessageDecoder::LoggedIn;
    m_heavyFrame->setFuture(m_decoder->decodeAside(frame, weight, priority, m_logBudget));
}

void MessageReceiver::onNetworkMessageCreated(const MessageDecoder::Message& message, qint64 weight)
{
    if (!message || m_isDisconnectReported)
        return;

    // What the handshake says of compression holds for its own answer already, so it is read here.
    if (const auto* handshake = message->as<HandshakeRequest>()) {
        const bool readsCompressed =
            handshake->networkMessageTypesSupportedByClient().contains(NetworkMessageType::CompressionMark);
        m_sender->setCompression(readsCompressed ? Compression::Allowed : Compression::Forbidden);
    }

    // The confirmation of a video frame does not wake the main thread: it matters only to the next frame, and
    // a hundred watchers send one each. That of a stranger does, because he is answered that he has to log
    // in.
    const qint64 weightBefore = m_weightWaitingForMainThread.fetch_add(weight);
    const bool canWait = message->type() == NetworkMessageType::SvcVideoFrameEventConfirmationCommand
                         && !m_strangerShare && weightBefore < WeightToReadAgain;

    // The system acknowledges what it has received along with the answer. Here none will come, and the client
    // may hold back its next request until it has the acknowledgement.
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
void MessageReceiver::onMessageTakenByMainThread(qint64 weight)
{
    const qint64 before = m_weightWaitingForMainThread.fetch_sub(weight);
    if (before >= WeightToReadAgain && before - weight < WeightToReadAgain)
        m_mailbox->post([this] { emit turnNeeded(); });
}

void MessageReceiver::giveUpOnGreedyStranger()
{
    if (!m_strangerShare || m_isDisconnectReported)
        return;
    const qint64 size =
        m_reader.heldSize() + m_heavyFrameSize + m_heavyMessageWeight + m_sender->backlogSize();
    if (m_strangerShare->resize(size))
        return;
    qWarning() << "Too much data of clients that have not logged in; peer:" << m_socket->peerAddress();
    emit clientGivenUp();
}

void MessageReceiver::reportDisconnect()
{
    if (std::exchange(m_isDisconnectReported, true))
        return;
    m_lane->post([connection = m_connection] {
        if (connection)
            emit connection->disconnectedFromHost(connection);
    });
}
