// Owns the relay's connections, and finds them: the sender of a datagram, and the receivers of a frame.
// Neither search grows with the number of connections, or of members who do not listen.
#pragma once

#include "model/sessions/UserIntercomSummary.h"
#include "network/udp/impl/UdpConnection.h"

#include <unordered_map>

class UdpConnectionPool
{
public:
    void createUdpConnection(qint64 userId, const QByteArray& userSessionId,
                             const QByteArray& userSessionIdHash);
    void deleteUdpConnectionByUserSessionId(const QByteArray& userSessionId);
    void setUserIntercomSummary(UdpConnection* connection, const UserIntercomSummary& summary);

    // Nullptr if there is no such session, or none of the user.
    UdpConnection* findUdpConnectionByUserSessionId(const QByteArray& userSessionId);
    UdpConnection* findUdpConnectionByUserSessionIdHash(QByteArrayView userSessionIdHash) const;
    UserAudioRooms* findRoomsByUserId(qint64 userId);

    // The members who listen in those of the rooms where the sender may speak: room by room, user by user, of
    // one user the newest session first, none twice. Valid until the next call.
    const std::vector<UdpConnection*>& audioReceivers(const UdpConnection& sender,
                                                      std::span<const qint64> roomIds);

private:
    struct User
    {
        UserAudioRooms m_rooms;
        int m_connectionCount = 0;
    };

    struct Listener
    {
        bool operator==(const Listener&) const = default;
        bool operator<(const Listener& other) const;

        UdpConnection* m_connection;
    };

    void setListenedRooms(UdpConnection* connection, const FlatSet<qint64>& roomIds);

    // These two never move their elements.
    std::unordered_map<qint64, User> m_userByUserId;
    std::unordered_map<QByteArray, UdpConnection> m_connectionByUserSessionId;

    QHash<QByteArrayView, UdpConnection*> m_connectionByUserSessionIdHash;
    QHash<qint64, FlatSet<Listener>> m_listenersByRoomId;
    quint64 m_lastSerialNumber = 0;

    std::vector<UdpConnection*> m_receivers;
    quint64 m_frameNumber = 0;
};
