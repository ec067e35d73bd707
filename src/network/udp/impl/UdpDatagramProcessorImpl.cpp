#include "network/udp/impl/UdpDatagramProcessorImpl.h"

#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/Voice.h"
#include "network/impl/Mailbox.h"

#include <QCoreApplication>

using namespace client_server_protocol;

namespace {

constexpr int CannotBindExitCode = 1;

// In place of a room id: all rooms in which the sender's intercom is set to talk.
constexpr qint64 IntercomRooms = -1;

} // namespace

UdpDatagramProcessorImpl::UdpDatagramProcessorImpl(Mailbox* mailbox) : m_mailbox(mailbox)
{
    m_statistician.setObjectName("[UDP] NetworkMessageStatistician");
    connect(&m_notifier, &QSocketNotifier::activated, this, &UdpDatagramProcessorImpl::onReadyRead);
}

void UdpDatagramProcessorImpl::replaceSocket(std::shared_ptr<UdpSocket> socket, const HostPort& hostPort)
{
    m_notifier.setEnabled(false);
    m_socket = std::move(socket);
    m_hostPort = hostPort;
}

void UdpDatagramProcessorImpl::restartUdpListener(const HostPort& hostPort)
{
    // To close and bind the same port again would only lose the frames that wait in it.
    if (!m_socket || hostPort != m_hostPort)
        replaceSocket(UdpSocket::bind(hostPort), hostPort);
    if (!m_socket) {
        qCritical() << "Failed to bind UDP socket to:" << hostPort.toHostPortString();
        QMetaObject::invokeMethod(qApp, [] { QCoreApplication::exit(CannotBindExitCode); });
        return;
    }

    m_notifier.setSocket(m_socket->descriptor());
    m_notifier.setEnabled(true);
    qDebug() << QString("Successfully bound to " + hostPort.toHostPortString()
                        + ". Waiting for incoming datagrams.");
}

void UdpDatagramProcessorImpl::onReadyRead()
{
    const std::shared_ptr<UdpSocket> socket = m_socket;
    const std::span<const UdpSocket::Received> batch = socket->receive();

    // In this order: what the main thread has posted before one of these datagrams was sent is then in force.
    QCoreApplication::sendPostedEvents(m_mailbox, QEvent::MetaCall);
    if (socket != m_socket)
        return;

    const LogBudget::Scope logScope(&m_logBudget);
    for (const UdpSocket::Received& received : batch)
        process(received);
    m_socket->flush();
}

void UdpDatagramProcessorImpl::process(const UdpSocket::Received& received)
{
    const std::optional<ClientDatagram> datagram = ClientDatagram::fromBytes(received.m_bytes);
    if (!datagram)
        return;
    UdpConnection* sender = m_connections.findUdpConnectionByUserSessionIdHash(datagram->m_userSessionIdHash);
    if (!sender) {
        qWarning() << "UdpConnection not found by userSessionIdHash";
        return;
    }
    const std::optional<QByteArray> messageBytes = sender->m_cipher.open(datagram->m_block);
    if (!messageBytes)
        return;

    sender->m_route = received.m_route;
    if (const std::unique_ptr<NetworkMessage> message = readDatagramMessage(*messageBytes)) {
        handle(*message, sender);
        m_statistician.onProcessingFinished(message->type());
    }
}

void UdpDatagramProcessorImpl::handle(const NetworkMessage& message, UdpConnection* sender)
{
    if (const auto* opus = message.as<TransmitOpusFrameCommand>())
        relay<OpusFrameEvent>(opus->audioFrame(), opus->roomId(), sender);
    else if (const auto* older = message.as<TransmitAudioFrameCommand>())
        relay<AudioFrameEvent>(older->audioFrame(), IntercomRooms, sender);
    else if (const auto* ping = message.as<UdpPingRequest>())
        send(UdpPingResponse(ping->requestId()), {&sender, 1});
}

template<class Event, class Frame>
void UdpDatagramProcessorImpl::relay(const Frame& frame, qint64 roomId, UdpConnection* sender)
{
    const QList<qint64>& talkRoomIds = sender->m_roomIdsToStreamAudioTo.toList();
    const std::span<const qint64> roomIds = roomId == IntercomRooms
                                                ? std::span(talkRoomIds.data(), talkRoomIds.size())
                                                : std::span<const qint64>(&roomId, 1);
    const std::vector<UdpConnection*>& receivers = m_connections.audioReceivers(*sender, roomIds);
    if (!receivers.empty())
        send(Event(sender->m_userId, ssrcOf(sender, roomId), frame), receivers);
}

// The number by which receivers tell this stream from all others.
qint32 UdpDatagramProcessorImpl::ssrcOf(UdpConnection* sender, qint64 roomId)
{
    qint32& ssrc = sender->m_ssrcByRoomId[roomId];
    if (ssrc == 0)
        ssrc = ++m_lastSsrc;
    return ssrc;
}

void UdpDatagramProcessorImpl::send(const NetworkMessage& message, std::span<UdpConnection* const> receivers)
{
    const QByteArray messageBytes = message.toByteArray(Compression::Forbidden);
    for (UdpConnection* receiver : receivers) {
        if (receiver->m_route.isNull())
            continue;
        if (QByteArray block = receiver->m_cipher.seal(messageBytes); !block.isEmpty())
            m_socket->send(std::move(block), receiver->m_route);
    }
}
