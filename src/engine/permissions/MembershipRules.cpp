/*
 * Decides who may join, leave, add, remove and promote in a public room, reading the engine's
 * present state through the asker and changing nothing. The add and remove rules are built on the
 * two rules for oneself and on mayModeratePublicRoom, whose denials they replace with one that has
 * no reason. Removal and demotion share one test that keeps a room from losing its last moderator.
 * A grant holds only for the state it was decided on.
 */
#include "engine/permissions/MembershipRules.h"

#include "engine/Engine.h"
#include "engine/permissions/Denials.h"
#include "engine/permissions/RoomRules.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "model/rooms/Room.h"
#include "model/users/User.h"

namespace {

constexpr auto MustBePublic = "Only RoomType::Public is allowed";

// Ends at the first other moderator, so mostly it does not go through a large room.
bool isLastModerator(const UserToRoomRelation& membership, const Engine* engine)
{
    // Whoever is no moderator cannot be the last one, which also spares the fetch of all members.
    if (!membership.m_properties.m_isModerator)
        return false;
    const UserToRoomRelationSet members =
        engine->userToRoomRelationEngine()->userToRoomRelationsByRoomId(membership.m_roomId);
    // The set includes the user himself, so he has to be left out by id. With moderators 5 and 6
    // the answer for 5 is false, since 6 matches; with 5 alone nothing matches and it is true.
    return std::none_of(members.begin(), members.end(), [&](const UserToRoomRelation& other) {
        return other.m_properties.m_isModerator && other.m_userId != membership.m_userId;
    });
}

} // namespace

Permission maySelfAddToRoom(const Asker& asker, qint64 roomId)
{
    const Room room = asker.findRoom(roomId);
    if (room.isNull())
        return denials::noSuchRoom(roomId);
    if (room.m_roomType != RoomType::Public)
        return Permission::denied(MustBePublic);
    return Permission::grantedIf(room.m_properties.m_canUserSelfAddToThisRoom || asker.isActiveAdmin());
}

Permission maySelfRemoveFromRoom(const Asker& asker, qint64 roomId)
{
    const Room room = asker.findRoom(roomId);
    if (room.isNull())
        return denials::noSuchRoom(roomId);
    if (room.m_roomType != RoomType::Public)
        return Permission::denied(MustBePublic);
    return Permission::grantedIf(asker.isRoomModerator(roomId) || asker.isActiveAdmin()
                                 || room.m_properties.m_canUserSelfRemoveFromThisRoom);
}

Permission mayAddUserToPublicRoom(const Asker& asker, qint64 targetUserId, qint64 roomId,
                                  UserExistenceCheck existenceCheck)
{
    // Either grant also says that the room exists and is public.
    if (maySelfAddToRoom(asker, roomId).isDenied() && mayModeratePublicRoom(asker, roomId).isDenied())
        return Permission::denied();
    if (existenceCheck == UserExistenceCheck::Made && asker.findUser(targetUserId).isNull())
        return Permission::denied("User is not exists");
    // A membership that is already there is a denial, not a silent success, so a repeated request
    // fails here.
    if (!asker.findMembership(targetUserId, roomId).isNull())
        return Permission::denied("User is already in Room");
    return Permission::granted();
}

Permission mayAddUserToPublicRooms(const Asker& asker, qint64 targetUserId, const FlatSet<qint64>& roomIds,
                                   UserExistenceCheck existenceCheck)
{
    // Nothing is remembered between rooms: the target's existence is looked up again for each. An
    // empty set is granted without asking anything, not even whether the target exists.
    for (const qint64 roomId : roomIds) {
        Permission permission = mayAddUserToPublicRoom(asker, targetUserId, roomId, existenceCheck);
        if (permission.isDenied())
            return permission;
    }
    return Permission::granted();
}

Permission mayRemoveUserFromPublicRoom(const Asker& asker, qint64 targetUserId, qint64 roomId)
{
    const bool isLeaving = targetUserId == asker.userId();
    if (!isLeaving && mayModeratePublicRoom(asker, roomId).isDenied())
        return Permission::denied();

    // A moderator's grant speaks of the asker only, so the target's own membership is still to be
    // proved.
    const UserToRoomRelation target = asker.findMembership(targetUserId, roomId);
    if (target.isNull())
        return denials::notAMember(targetUserId, roomId);
    // This stands before the rule for leaving, so it binds administrators and the last moderator
    // himself alike.
    if (isLastModerator(target, asker.engine()))
        return Permission::denied("Removing last Moderator from Public Room is forbidden");
    // For somebody else the right to moderate was settled at the top. For the asker himself the
    // room's own setting, his role in it or administrator rights decide, and the reason of that
    // denial is dropped.
    return Permission::grantedIf(!isLeaving || maySelfRemoveFromRoom(asker, roomId).isGranted());
}

Permission maySetPublicRoomModerator(const Asker& asker, qint64 roomId, qint64 targetUserId, bool isModerator)
{
    // An administrator too must be a member to change moderators here.
    if (!asker.isMemberOf(roomId))
        return denials::notAMember(asker.userId(), roomId);
    if (!asker.isRoomModerator(roomId) && !asker.isActiveAdmin())
        return Permission::denied("Room moderator or Admin privilege required");

    const Room room = asker.findRoom(roomId);
    if (room.isNull())
        return denials::noSuchRoom(roomId);
    if (room.m_roomType == RoomType::Private)
        return Permission::denied("Cannot set moderator for private room.");

    const UserToRoomRelation target = asker.findMembership(targetUserId, roomId);
    if (target.isNull())
        return denials::notAMember(targetUserId, roomId);
    // Past this check the flag really changes, which the next test relies on.
    if (target.m_properties.m_isModerator == isModerator) {
        return Permission::denied(isModerator ? "The target user is already moderator"
                                              : "The target user is already not moderator");
    }
    // Can be true only when a moderator is being demoted: for a promotion the target is not a
    // moderator yet, and the helper returns false at once.
    if (isLastModerator(target, asker.engine()))
        return Permission::denied("Cannot disable the last moderator in this room.");
    return Permission::granted();
}
