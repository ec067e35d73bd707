#include "network/udp/UdpDatagramProcessor.h"

#include "network/impl/TcpSocketWorkerThread.h"
#include "network/udp/impl/UdpDatagramProcessorImpl.h"

using Impl = UdpDatagramProcessorImpl;

UdpDatagramProcessor::UdpDatagramProcessor()
    : m_thread(
        std::make_unique<TcpSocketWorkerThread>("UdpDatagramProcessorThread", /*mainMailbox=*/nullptr)),
      m_impl(new Impl(m_thread->mailbox()))
{
    m_thread->adopt(m_impl, [] {});
}

UdpDatagramProcessor::~UdpDatagramProcessor() = default;

template<class Task>
void UdpDatagramProcessor::post(Task task)
{
    m_thread->mailbox()->post([impl = m_impl, task = std::move(task)] { task(*impl); });
}

bool UdpDatagramProcessor::tryToReserve(const HostPort& hostPort)
{
    const std::shared_ptr<UdpSocket> socket = UdpSocket::bind(hostPort);
    if (socket)
        post([=](Impl& impl) { impl.replaceSocket(socket, hostPort); });
    return socket != nullptr;
}

void UdpDatagramProcessor::restartUdpListener(const HostPort& hostPort)
{
    post([=](Impl& impl) { impl.restartUdpListener(hostPort); });
}

void UdpDatagramProcessor::onUserSessionCreated(qint64 userId, const QByteArray& userSessionId,
                                                const QByteArray& userSessionIdHash)
{
    post([=](Impl& impl) {
        impl.connections().createUdpConnection(userId, userSessionId, userSessionIdHash);
    });
}

void UdpDatagramProcessor::onUserSessionIsAboutToBeDestroyed(const QByteArray& userSessionId)
{
    post([=](Impl& impl) { impl.connections().deleteUdpConnectionByUserSessionId(userSessionId); });
}

void UdpDatagramProcessor::onUserSessionUserIntercomSummaryChanged(const QByteArray& userSessionId,
                                                                   const UserIntercomSummary& summary)
{
    post([=](Impl& impl) {
        if (UdpConnection* connection = impl.connections().findUdpConnectionByUserSessionId(userSessionId))
            impl.connections().setUserIntercomSummary(connection, summary);
    });
}

void UdpDatagramProcessor::onUserSessionIsVoiceEchoEnabledChanged(const QByteArray& userSessionId,
                                                                  bool isEnabled)
{
    post([=](Impl& impl) {
        if (UdpConnection* connection = impl.connections().findUdpConnectionByUserSessionId(userSessionId))
            connection->m_isVoiceEchoEnabled = isEnabled;
    });
}

void UdpDatagramProcessor::onUserSessionUdpCryptKeyChanged(const QByteArray& userSessionId,
                                                           const QByteArray& key)
{
    post([=](Impl& impl) {
        if (UdpConnection* connection = impl.connections().findUdpConnectionByUserSessionId(userSessionId))
            connection->m_cipher.setKey(key);
    });
}

void UdpDatagramProcessor::onUserRoomsChanged(qint64 userId, const UserAudioRooms& rooms)
{
    post([=](Impl& impl) {
        if (UserAudioRooms* known = impl.connections().findRoomsByUserId(userId))
            *known = rooms;
    });
}

void UdpDatagramProcessor::onUserRoomChanged(qint64 userId, qint64 roomId, AudioRole role)
{
    post([=](Impl& impl) {
        if (UserAudioRooms* known = impl.connections().findRoomsByUserId(userId))
            known->setRole(roomId, role);
    });
}
