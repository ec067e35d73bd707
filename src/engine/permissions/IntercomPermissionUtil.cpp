/*
 * Reduces a user's intercom summary to the rooms where he holds the matching rights. One table
 * pairs each set of rooms with its permission, and both functions walk it: one checks all rooms of
 * the summary, the other a single room.
 */
#include "engine/permissions/IntercomPermissionUtil.h"

#include "engine/permissions/Asker.h"
#include "model/permissions/RoomPermissions.h"

namespace {

// Pointers to members, so that one loop can serve all directions of audio and camera.
struct Right
{
    FlatSet<qint64> UserIntercomSummary::*m_roomIds;
    PermissionState RoomPermissions::*m_permission;
};

// A new kind of stream needs a row here. Without one its set would pass unfiltered, as both
// functions start from a copy of the summary.
constexpr Right rights[] = {
    {&UserIntercomSummary::m_roomIdsToReceiveAudioFrom, &RoomPermissions::m_canIntercomListen},
    {&UserIntercomSummary::m_roomIdsToStreamAudioTo, &RoomPermissions::m_canIntercomTalk},
    {&UserIntercomSummary::m_roomIdsToReceiveCameraFrom, &RoomPermissions::m_canIntercomWatchVideo},
    {&UserIntercomSummary::m_roomIdsToStreamCameraTo, &RoomPermissions::m_canIntercomStreamVideo},
};

} // namespace

// The permissions of a room cost much more than all the rest, so each room is asked for once.
UserIntercomSummary
IntercomPermissionUtil::removeNonGrantedIntercomSummary(const Engine* engine,
                                                        const UserIntercomSummary& summary)
{
    FlatSet<qint64> allRoomIds;
    UserIntercomSummary granted = summary;
    for (const Right& right : rights) {
        allRoomIds.unite(summary.*right.m_roomIds);
        (granted.*right.m_roomIds).clear();
    }

    const Asker asker(summary.m_userId, engine);
    for (const qint64 roomId : allRoomIds) {
        const RoomPermissions permissions = asker.permissionsIn(roomId);
        for (const Right& right : rights) {
            // Both conditions count: a right must not add a room the summary did not have. If room
            // 5 is in the sets for receiving audio and streaming camera, and only listening is
            // granted, it returns to the first alone.
            if ((permissions.*right.m_permission).isGranted() && (summary.*right.m_roomIds).contains(roomId))
                (granted.*right.m_roomIds).insert(roomId);
        }
    }
    return granted;
}

UserIntercomSummary IntercomPermissionUtil::removeRoomUnlessGranted(const Engine* engine,
                                                                    const UserIntercomSummary& summary,
                                                                    qint64 roomId)
{
    // Spares the costly permissions when there is nothing to remove.
    if (!summary.isAnyIntercomOnInRoom(roomId))
        return summary;
    const RoomPermissions permissions = Asker(summary.m_userId, engine).permissionsIn(roomId);
    UserIntercomSummary granted = summary;
    // Other rooms stay as they were, without being checked.
    for (const Right& right : rights) {
        if (!(permissions.*right.m_permission).isGranted())
            (granted.*right.m_roomIds).remove(roomId);
    }
    return granted;
}
