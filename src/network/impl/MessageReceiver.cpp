#include "network/impl/MessageReceiver.h"

#include "client_server_protocol/LongWrites.h"
#include "client_server_protocol/messages/Login.h"
#include "network/NetworkUtil.h"
#include "network/TcpConnection.h"
#include "network/impl/MessageSender.h"
#include "network/impl/RequestLane.h"
#include "network/impl/TcpSocketWorkerThread.h"

#include <QScopeGuard>
#include <QSslSocket>

using namespace client_server_protocol;

namespace {

// The weight of frames that one turn decodes, and that may wait for the main thread: a large message or 256
// small ones, which is enough for a burst of writes to share its commits.
constexpr qint64 WeightLimit = 1024 * 1024;
constexpr qint64 LeastWeight = WeightLimit / 256;
constexpr qint64 WeightToReadAgain = WeightLimit / 2;

// A frame of so much, such as a megabyte of an upload, is received without asking for room.
constexpr qint64 MaxFreeArrivalSize = 3 * WeightLimit / 2;

// Nobody waits longer than this for the room of a frame that comes in slowly. That goes on without.
constexpr int MaxArrivalMs = 2'000;

} // namespace

MessageReceiver::MessageReceiver(QSslSocket* socket, TcpConnection* connection, TcpSocketWorkerThread* thread,
                                 RequestLane* lane, MessageSender* sender, MessageDecoder* decoder,
                                 ConnectionMemory* memory, std::shared_ptr<LogBudget> logBudget,
                                 QObject* parent)
    : QObject(parent),
      m_socket(socket),
      m_connection(connection),
      m_thread(thread),
      m_lane(lane),
      m_sender(sender),
      m_decoder(decoder),
      m_memory(memory),
      m_logBudget(std::move(logBudget)),
      m_strangerShare(std::in_place, &memory->m_strangers)
{
    m_arrivalTimer.setSingleShot(true);
    m_arrivalTimer.setInterval(MaxArrivalMs);
    connect(&m_arrivalTimer, &GreenTimer::timeout, this, [this] {
        m_isArrivingSlowly = true;
        m_arrivalRoom.reset();
    });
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
            m_arrivalTimer.stop();
            m_isArrivingSlowly = false;
            decode(frame, weight);
        } else if (m_reader.isHopeless()) {
            qCritical() << "Too much data without a valid DataFrame; peer:" << m_socket->peerAddress();
            return emit clientGivenUp();
        } else if (needsRoomToArrive()) {
            waitForRoom(&m_memory->m_arrivingRequests, m_reader.awaitedSize(), [this](const auto& room) {
                m_arrivalRoom = room;
                m_arrivalTimer.start();
                m_reader.reserveAwaited();
            });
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
    return m_isDisconnectReported || m_isWaitingForRoom || m_heavyFrame
           || m_weightWaitingForMainThread >= WeightLimit;
}

bool MessageReceiver::needsRoomToArrive() const
{
    return m_reader.awaitedSize() > MaxFreeArrivalSize && !m_strangerShare && !m_arrivalRoom
           && !m_isArrivingSlowly;
}

void MessageReceiver::receiveBytes()
{
    const QByteArray bytes = m_socket->read(m_socket->bytesAvailable());
    m_reader.append(bytes);
    emit received(bytes.size());
}

// The request has its turn in the lane before it gets any room, and no other there: while the client does not
// read his answers the lane stands still, and others would wait for that room. The lane has to be through
// with this turn, so that what the client sends next cannot come before the request.
void MessageReceiver::waitForRoom(RequestMemory* memory, qint64 size, const RequestMemory::OnRoom& onRoom)
{
    m_isWaitingForRoom = true;
    const auto ask = [receiver = QPointer(this), thread = m_thread, memory, size, onRoom] {
        memory->askForRoom(size, [receiver, thread, onRoom](const RequestMemory::Room& room) {
            thread->mailbox()->post([receiver, onRoom, room] {
                if (!receiver)
                    return;
                receiver->m_isWaitingForRoom = false;
                onRoom(room);
                emit receiver->turnNeeded();
            });
        });
    };
    if (std::exchange(m_hasHadTurn, true))
        return ask();
    m_lane->post([connection = m_connection, thread = m_thread, ask] {
        if (connection)
            thread->mainMailbox()->postFollowUp(ask);
    });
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
    if (!m_strangerShare && !m_workRoom) {
        const auto onRoom = [this, frame, weight, arrivalRoom = m_arrivalRoom](const auto& room) {
            m_workRoom = room;
            m_arrivalRoom.reset();
            decodeAside(frame, weight);
        };
        const bool takesLong = isLongWrite(frame.data());
        return waitForRoom(takesLong ? &m_memory->m_longWrites : &m_memory->m_requestsInWork, weight, onRoom);
    }

    m_heavyFrameSize = frame.data().size();
    m_heavyFrame = new QFutureWatcher<MessageDecoder::Result>(this);
    connect(m_heavyFrame, &QFutureWatcherBase::finished, this, [this, frame, weight] {
        const MessageDecoder::Result message = m_heavyFrame->result();
        std::exchange(m_heavyFrame, nullptr)->deleteLater();
        if (!message) {
            m_workRoom.reset();
            return decodeAside(frame, MessageDecoder::greatestWeightOf(frame));
        }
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
    RequestMemory::Room room = std::exchange(m_workRoom, nullptr);
    const bool hasHadTurn = std::exchange(m_hasHadTurn, false);
    m_arrivalRoom.reset();
    if (!message || m_isDisconnectReported)
        return;

    // What is packed may only have said that it is much, and may be answered after minutes.
    if (!MessageDecoder::isHeavy(message->roughSize()))
        room.reset();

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

    const auto deliver = [this, connection = m_connection, message, weight, room] {
        if (!connection)
            return;
        onMessageTakenByMainThread(weight);
        connection->m_requestRoom = room;
        const auto leaveItToTheReply = qScopeGuard([&] {
            if (connection)
                connection->m_requestRoom.reset();
        });
        emit connection->networkMessage(*message, connection);
    };
    if (hasHadTurn)
        m_lane->postPastTheLane(deliver);
    else if (canWait)
        m_lane->postUnhurried(deliver);
    else
        m_lane->post(deliver);
}

// Runs on the main thread.
void MessageReceiver::onMessageTakenByMainThread(qint64 weight)
{
    const qint64 before = m_weightWaitingForMainThread.fetch_sub(weight);
    if (before >= WeightToReadAgain && before - weight < WeightToReadAgain)
        m_thread->mailbox()->post([this] { emit turnNeeded(); });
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
