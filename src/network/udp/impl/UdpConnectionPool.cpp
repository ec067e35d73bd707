#include "network/udp/impl/UdpConnectionPool.h"

#include <QDebug>

bool UdpConnectionPool::Listener::operator<(const Listener& other) const
{
    const UdpConnection &a = *m_connection, &b = *other.m_connection;
    return a.m_userId != b.m_userId ? a.m_userId < b.m_userId : a.m_serialNumber > b.m_serialNumber;
}

void UdpConnectionPool::createUdpConnection(qint64 userId, const QByteArray& userSessionId,
                                            const QByteArray& userSessionIdHash)
{
    if (findUdpConnectionByUserSessionId(userSessionId)) {
        qCritical() << "This UdpConnectionPool contains UdpConnection with given userSessionId";
        return;
    }

    User& user = m_userByUserId[userId];
    ++user.m_connectionCount;
    UdpConnection created{userId, userSessionIdHash, ++m_lastSerialNumber, user.m_rooms,
                          DatagramCipher(userSessionId)};
    UdpConnection& connection =
        m_connectionByUserSessionId.emplace(userSessionId, std::move(created)).first->second;
    m_connectionByUserSessionIdHash.insert(connection.m_userSessionIdHash, &connection);
}

void UdpConnectionPool::deleteUdpConnectionByUserSessionId(const QByteArray& userSessionId)
{
    UdpConnection* connection = findUdpConnectionByUserSessionId(userSessionId);
    if (!connection) {
        qCritical() << "UdpConnection not found by userSessionId";
        return;
    }

    const qint64 userId = connection->m_userId;
    setListenedRooms(connection, {});
    m_connectionByUserSessionIdHash.remove(connection->m_userSessionIdHash);
    m_connectionByUserSessionId.erase(userSessionId);
    if (--m_userByUserId.at(userId).m_connectionCount == 0)
        m_userByUserId.erase(userId);
}

void UdpConnectionPool::setUserIntercomSummary(UdpConnection* connection, const UserIntercomSummary& summary)
{
    connection->m_roomIdsToStreamAudioTo = summary.m_roomIdsToStreamAudioTo;
    setListenedRooms(connection, summary.m_roomIdsToReceiveAudioFrom);
}

void UdpConnectionPool::setListenedRooms(UdpConnection* connection, const FlatSet<qint64>& roomIds)
{
    for (const qint64 roomId : std::exchange(connection->m_roomIdsToReceiveAudioFrom, roomIds)) {
        const auto listeners = m_listenersByRoomId.find(roomId);
        listeners->remove({connection});
        if (listeners->isEmpty())
            m_listenersByRoomId.erase(listeners);
    }
    for (const qint64 roomId : roomIds)
        m_listenersByRoomId[roomId].insert({connection});
}

UdpConnection* UdpConnectionPool::findUdpConnectionByUserSessionId(const QByteArray& userSessionId)
{
    const auto found = m_connectionByUserSessionId.find(userSessionId);
    return found == m_connectionByUserSessionId.end() ? nullptr : &found->second;
}

UdpConnection* UdpConnectionPool::findUdpConnectionByUserSessionIdHash(QByteArrayView userSessionIdHash) const
{
    return m_connectionByUserSessionIdHash.value(userSessionIdHash);
}

UserAudioRooms* UdpConnectionPool::findRoomsByUserId(qint64 userId)
{
    const auto found = m_userByUserId.find(userId);
    return found == m_userByUserId.end() ? nullptr : &found->second.m_rooms;
}

const std::vector<UdpConnection*>& UdpConnectionPool::audioReceivers(const UdpConnection& sender,
                                                                     std::span<const qint64> roomIds)
{
    m_receivers.clear();
    ++m_frameNumber;
    for (const qint64 roomId : roomIds) {
        if (!sender.m_rooms.maySpeakIn(roomId))
            continue;
        for (const auto [listener] : m_listenersByRoomId.value(roomId)) {
            if ((listener == &sender && !sender.m_isVoiceEchoEnabled)
                || !listener->m_rooms.isMemberOf(roomId))
                continue;
            if (std::exchange(listener->m_lastFrameNumber, m_frameNumber) != m_frameNumber)
                m_receivers.push_back(listener);
        }
    }
    return m_receivers;
}
