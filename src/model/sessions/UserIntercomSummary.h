// In which rooms a user listens, talks, watches and shows his camera: for one session, or for all of his.
#pragma once

#include "common/Record.h"

struct UserIntercomSummary : NullableRecord<UserIntercomSummary>
{
    qint64 m_userId = 0;
    FlatSet<qint64> m_roomIdsToReceiveAudioFrom;
    FlatSet<qint64> m_roomIdsToStreamAudioTo;
    FlatSet<qint64> m_roomIdsToReceiveCameraFrom;
    FlatSet<qint64> m_roomIdsToStreamCameraTo;

    FIELDS(m_userId, m_roomIdsToReceiveAudioFrom, m_roomIdsToStreamAudioTo, m_roomIdsToReceiveCameraFrom,
           m_roomIdsToStreamCameraTo)

    bool isAudioIntercomOnInRoom(qint64 roomId) const;
    bool isAnyIntercomOnInRoom(qint64 roomId) const;

    // The rooms in which any of the four differs.
    static FlatSet<qint64> affectedRoomIds(const UserIntercomSummary& a, const UserIntercomSummary& b);

    QString toString() const;
};
