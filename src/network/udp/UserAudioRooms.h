// The rooms of one user, as far as they concern the relay.
#pragma once

#include "common/FlatSet.h"

enum class AudioRole { Outsider, SilentMember, Speaker };

class UserAudioRooms
{
public:
    bool isMemberOf(qint64 roomId) const { return m_roomIds.contains(roomId); }
    bool maySpeakIn(qint64 roomId) const { return isMemberOf(roomId) && !m_silentRoomIds.contains(roomId); }

    void setRole(qint64 roomId, AudioRole role)
    {
        role == AudioRole::Outsider ? m_roomIds.remove(roomId) : m_roomIds.insert(roomId);
        role == AudioRole::SilentMember ? m_silentRoomIds.insert(roomId) : m_silentRoomIds.remove(roomId);
    }

private:
    FlatSet<qint64> m_roomIds;
    FlatSet<qint64> m_silentRoomIds;
};
