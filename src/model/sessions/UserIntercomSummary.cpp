#include "model/sessions/UserIntercomSummary.h"

bool UserIntercomSummary::isAudioIntercomOnInRoom(qint64 roomId) const
{
    return m_roomIdsToReceiveAudioFrom.contains(roomId) || m_roomIdsToStreamAudioTo.contains(roomId);
}

bool UserIntercomSummary::isAnyIntercomOnInRoom(qint64 roomId) const
{
    return isAudioIntercomOnInRoom(roomId) || m_roomIdsToReceiveCameraFrom.contains(roomId)
           || m_roomIdsToStreamCameraTo.contains(roomId);
}

FlatSet<qint64> UserIntercomSummary::affectedRoomIds(const UserIntercomSummary& a,
                                                     const UserIntercomSummary& b)
{
    constexpr auto difference = FlatSet<qint64>::symmetricDifference;
    return difference(a.m_roomIdsToReceiveAudioFrom, b.m_roomIdsToReceiveAudioFrom)
        .unite(difference(a.m_roomIdsToStreamAudioTo, b.m_roomIdsToStreamAudioTo))
        .unite(difference(a.m_roomIdsToReceiveCameraFrom, b.m_roomIdsToReceiveCameraFrom))
        .unite(difference(a.m_roomIdsToStreamCameraTo, b.m_roomIdsToStreamCameraTo));
}

QString UserIntercomSummary::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_isNull))
        .append(LOG_PAIR(m_userId))
        .append("m_roomIdsToReceiveAudioFrom.list()", m_roomIdsToReceiveAudioFrom)
        .append("m_roomIdsToStreamAudioTo.list()", m_roomIdsToStreamAudioTo)
        .append("m_roomIdsToReceiveCameraFrom.list()", m_roomIdsToReceiveCameraFrom)
        .append("m_roomIdsToStreamCameraTo.list()", m_roomIdsToStreamCameraTo)
        .toString();
}
