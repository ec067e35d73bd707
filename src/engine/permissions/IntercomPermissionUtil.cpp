#include "engine/permissions/IntercomPermissionUtil.h"

#include "engine/permissions/RealTimeRules.h"

UserIntercomSummary
IntercomPermissionUtil::removeNonGrantedIntercomSummary(const Engine* engine,
                                                        const UserIntercomSummary& summary)
{
    const Asker asker(summary.m_userId, engine);
    const auto keepGranted = [&asker](FlatSet<qint64>& roomIds, Permission (*rule)(const Asker&, qint64)) {
        FlatSet<qint64> kept;
        for (const qint64 roomId : roomIds) {
            if (rule(asker, roomId).isGranted())
                kept.insert(roomId);
        }
        roomIds = kept;
    };

    UserIntercomSummary granted = summary;
    keepGranted(granted.m_roomIdsToReceiveAudioFrom, mayIntercomListen);
    keepGranted(granted.m_roomIdsToStreamAudioTo, mayIntercomTalk);
    keepGranted(granted.m_roomIdsToReceiveCameraFrom, mayIntercomWatchVideo);
    keepGranted(granted.m_roomIdsToStreamCameraTo, mayIntercomStreamVideo);
    return granted;
}
