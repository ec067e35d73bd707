/*
 * Folds the levels of permissions into one final set for a user, either globally or in one room.
 * Both lookups first settle the cases that need no folding: unknown or inactive users get nothing,
 * administrators everything. The rest goes through a chain from the basic level to the personal
 * one, and then through a pass that leaves only Granted or Denied and applies the dependency
 * tables. Nothing is cached, so each call reads the engine's current state.
 */
#include "engine/permissions/PermissionUtil.h"

#include "engine/Engine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/UserEngine.h"

namespace {

// One row of a dependency table: the permission is worth nothing unless the prerequisite is
// granted. Pointers to members let one pass serve both the global and the room set.
template<class Set>
struct Dependency
{
    PermissionState Set::*permission;
    PermissionState Set::*prerequisite;
};

using Global = GlobalPermissions;
using InRoom = RoomPermissions;

constexpr Dependency<Global> globalDependencies[] = {
    {&Global::m_canRenewWebApiAccessToken, &Global::m_canChangePassword},
};

// A permission stands above the rows that depend on it, so one pass carries a denial all the way down.
// clang-format off
constexpr Dependency<InRoom> roomDependencies[] = {
    {&InRoom::m_canEditOrDeleteOwnTextMessagesInMainThread, &InRoom::m_canSendTextMessagesInMainThread},
    {&InRoom::m_canSendFilesIntoRoomInMainThread,           &InRoom::m_canSendTextMessagesInMainThread},
    {&InRoom::m_canCreateIssues,                            &InRoom::m_canSendTextMessagesInMainThread},
    {&InRoom::m_canCreateMeetings,                          &InRoom::m_canSendTextMessagesInMainThread},
    {&InRoom::m_canAttachOrDeleteFilesInOwnTextMessagesInMainThread,
     &InRoom::m_canEditOrDeleteOwnTextMessagesInMainThread},

    {&InRoom::m_canEditOrDeleteOwnTextMessagesInDiscussion, &InRoom::m_canSendTextMessagesInDiscussion},
    {&InRoom::m_canSendFilesIntoRoomInDiscussion,           &InRoom::m_canSendTextMessagesInDiscussion},
    {&InRoom::m_canAttachOrDeleteFilesInOwnTextMessagesInDiscussion,
     &InRoom::m_canEditOrDeleteOwnTextMessagesInDiscussion},

    {&InRoom::m_canIntercomListen,                          &InRoom::m_canUseIntercom},
    {&InRoom::m_canIntercomTalk,                            &InRoom::m_canUseIntercom},
    {&InRoom::m_canIntercomWatchVideo,                      &InRoom::m_canUseIntercom},
    {&InRoom::m_canIntercomStreamVideo,                     &InRoom::m_canUseIntercom},
    {&InRoom::m_canRecordMeetings,                          &InRoom::m_canUseIntercom},
};
// clang-format on

template<class Set, size_t count>
Set madeConsistent(Set permissions, const Dependency<Set> (&dependencies)[count])
{
    // Undecided states are turned into denials first, so that the second loop and the caller meet
    // only two values. The set was passed by value, so the caller's own stays as it was.
    forEachField(permissions.fields(), [](PermissionState& state) {
        if (!state.isGranted())
            state = PermissionState::Denied;
    });
    // Only ever takes away. If sending in the main thread is denied, the first row denies editing
    // one's own messages, and the fifth, which needs editing, then denies attaching files to them.
    // Were the fifth row first, it would still find editing granted and leave attaching on.
    for (const auto& [permission, prerequisite] : dependencies) {
        if (!(permissions.*prerequisite).isGranted())
            permissions.*permission = PermissionState::Denied;
    }
    return permissions;
}

bool isActive(const User& user)
{
    return !user.isNull() && user.m_status == UserStatus::Active;
}

} // namespace

GlobalPermissions PermissionUtil::finalPersonalGlobalPermissions(qint64 userId, const Engine* engine)
{
    const User user = engine->userEngine()->findUserByUserId(userId);
    if (!isActive(user))
        return GlobalPermissions::allDenied();
    // An administrator skips the chain and the dependencies, so no personal denial reaches him.
    if (user.m_isAdmin)
        return GlobalPermissions::allGranted();

    GlobalPermissionsChain chain;
    chain.append(engine->serverPropertyEngine()->basicGlobalPermissions());
    chain.append(user.m_properties.m_personalGlobalPermissions);
    return consistentForPermissionWatchers(chain.derivative());
}

RoomPermissions PermissionUtil::finalPersonalRoomPermissions(qint64 userId, qint64 roomId,
                                                             const Engine* engine)
{
    const UserToRoomRelation membership =
        engine->userToRoomRelationEngine()->findUserToRoomRelationByUserIdAndRoomId(userId, roomId);
    // Tested before the administrator flag: even an administrator has no room permissions where he
    // is not a member.
    if (membership.isNull())
        return RoomPermissions::allDenied();

    const User user = engine->userEngine()->findUserByUserId(userId);
    const Room room = engine->roomEngine()->findRoomByRoomId(roomId);
    if (!isActive(user) || room.isNull())
        return RoomPermissions::allDenied();
    if (user.m_isAdmin)
        return RoomPermissions::allGranted();

    const ServerPropertyEngine* settings = engine->serverPropertyEngine();
    // The basic set for private rooms is the only level here; the room's and the member's own
    // settings are not read.
    if (room.m_roomType == RoomType::Private)
        return consistentForPermissionWatchers(settings->basicPrivateRoomPermissions());

    RoomPermissionsChain chain;
    chain.append(settings->basicPublicRoomPermissions(), /*isRestricting=*/false);
    // A moderator's chain ends with the basic level, so neither the room's restrictions nor his
    // personal settings count. For other members the room's level comes before the personal one
    // and is the only one marked as restricting.
    if (!membership.m_properties.m_isModerator) {
        chain.append(room.m_properties.m_specificRoomPermissions, /*isRestricting=*/true);
        chain.append(membership.m_properties.m_personalRoomPermissions, /*isRestricting=*/false);
    }
    return consistentForPermissionWatchers(chain.derivative());
}

GlobalPermissions PermissionUtil::consistentForPermissionWatchers(const GlobalPermissions& permissions)
{
    return madeConsistent(permissions, globalDependencies);
}

RoomPermissions PermissionUtil::consistentForPermissionWatchers(const RoomPermissions& permissions)
{
    return madeConsistent(permissions, roomDependencies);
}
