// What the relay knows of one session.
#pragma once

#include "network/udp/UdpDatagram.h"
#include "network/udp/UserAudioRooms.h"
#include "network/udp/impl/UdpSocket.h"

#include <QHash>

struct UdpConnection
{
    const qint64 m_userId;
    const QByteArray m_userSessionIdHash;
    const quint64 m_serialNumber;

    // Shared by the sessions of the user.
    const UserAudioRooms& m_rooms;

    DatagramCipher m_cipher;

    // Of the latest datagram that was proven to be the session's; null before the first.
    UdpRoute m_route = {};

    // Set through the pool, which keeps an index of the first.
    FlatSet<qint64> m_roomIdsToReceiveAudioFrom = {};
    FlatSet<qint64> m_roomIdsToStreamAudioTo = {};

    bool m_isVoiceEchoEnabled = false;
    QHash<qint64, qint32> m_ssrcByRoomId = {};

    // The number of the last frame that has chosen it as a receiver.
    quint64 m_lastFrameNumber = 0;
};
