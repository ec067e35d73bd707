/*
 * Answers the questions about calls, nudges, screen sharing and the intercom from the asker's
 * final permissions in the room. All but mayCall read a single permission. A call needs two of
 * them, and in a private room it also depends on the other side, for whom the same test is run
 * with an asker of his own.
 */
#include "engine/permissions/RealTimeRules.h"

#include "engine/Engine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "model/rooms/Room.h"

namespace {

// Both are read from one set, so the permissions are worked out once for each user.
bool canListenAndTalk(const Asker& asker, qint64 roomId)
{
    const RoomPermissions permissions = asker.permissionsIn(roomId);
    return permissions.m_canIntercomListen.isGranted() && permissions.m_canIntercomTalk.isGranted();
}

} // namespace

Permission mayCall(const Asker& asker, qint64 roomId)
{
    if (!canListenAndTalk(asker, roomId))
        return Permission::denied();
    // In a public room the call does not depend on what the others may do.
    if (asker.findRoom(roomId).m_roomType == RoomType::Public)
        return Permission::granted();

    // If user 1 asks in a private room of 1 and 2, he is skipped, having passed above, and 2 is
    // tested. Should 2 be unable to talk, the call is denied though 1 may do everything.
    for (const qint64 userId : asker.engine()->userToRoomRelationEngine()->userIdsByRoomId(roomId)) {
        if (userId != asker.userId() && !canListenAndTalk(Asker(userId, asker.engine()), roomId))
            return Permission::denied();
    }
    return Permission::granted();
}

Permission maySendNudge(const Asker& asker, qint64 roomId)
{
    return Permission::grantedIf(asker.permissionsIn(roomId).m_canSendNudge.isGranted());
}

Permission mayShareScreen(const Asker& asker, qint64 roomId)
{
    return Permission::grantedIf(asker.permissionsIn(roomId).m_canShareScreen.isGranted());
}

Permission mayIntercomListen(const Asker& asker, qint64 roomId)
{
    return Permission::grantedIf(asker.permissionsIn(roomId).m_canIntercomListen.isGranted());
}

Permission mayIntercomTalk(const Asker& asker, qint64 roomId)
{
    return Permission::grantedIf(asker.permissionsIn(roomId).m_canIntercomTalk.isGranted());
}

Permission mayIntercomWatchVideo(const Asker& asker, qint64 roomId)
{
    return Permission::grantedIf(asker.permissionsIn(roomId).m_canIntercomWatchVideo.isGranted());
}

Permission mayIntercomStreamVideo(const Asker& asker, qint64 roomId)
{
    return Permission::grantedIf(asker.permissionsIn(roomId).m_canIntercomStreamVideo.isGranted());
}
