/*
 * Decides who may create, clone, read, moderate and delete rooms. Creation rests on global
 * permissions, the others on the room, the membership and the user's role. Each rule returns at
 * the first condition that fails, so the order of the checks settles which reason a client is
 * told. mayModeratePublicRoom is also the base of the rules for adding and removing members.
 */
#include "engine/permissions/RoomRules.h"

#include "engine/Engine.h"
#include "engine/permissions/Denials.h"
#include "engine/rooms/RoomEngine.h"
#include "model/users/User.h"

namespace {

constexpr auto MustBeActive = "UserStatus must be active.";
constexpr auto MustBeModeratorOrAdmin = "Moderator or admin rights required";

} // namespace

Permission mayCreatePrivateRoom(const Asker& asker, qint64 otherUserId)
{
    if (otherUserId == asker.userId())
        return Permission::denied("Private chat with yourself");
    if (!asker.globalPermissions().m_canCreatePrivateRoom.isGranted())
        return Permission::denied();
    // Must come before the search for an existing room, as this value stands for no user. The
    // global permission alone has answered the question.
    if (otherUserId == NoParticularUserId)
        return Permission::granted();
    // A room the two already share turns the grant into a denial without a reason.
    return Permission::grantedIf(
        asker.engine()->roomEngine()->findPrivateRoomByUserIds(asker.userId(), otherUserId).isNull());
}

Permission mayCreatePublicRoom(const Asker& asker)
{
    return Permission::grantedIf(asker.globalPermissions().m_canCreatePublicRoom.isGranted());
}

Permission mayClonePublicRoom(const Asker& asker, qint64 roomId)
{
    const Room room = asker.findRoom(roomId);
    if (room.isNull())
        return denials::noSuchRoom(roomId);
    if (room.m_roomType != RoomType::Public)
        return Permission::denied("Only Public room can be cloned");
    // Cloning takes membership, for administrators as well, besides the right to create public
    // rooms.
    if (!asker.isMemberOf(roomId))
        return denials::notAMember(asker.userId(), roomId);
    return mayCreatePublicRoom(asker);
}

Permission mayReadRoomContent(const Asker& asker, qint64 roomId)
{
    return asker.isMemberOf(roomId) ? Permission::granted() : denials::notAMember(asker.userId(), roomId);
}

Permission maySetRoomPinnedOrArchivedOrMuted(const Asker& asker, qint64 roomId)
{
    if (asker.findRoom(roomId).isNull()) {
        // The cause goes to the log and not into the answer. Whoever asks repeatedly while denied
        // writes a line each time, which is why the watcher of this rule reacts to few events.
        qCritical().noquote() << EngineError::msgRoomNotFoundByRoomId(roomId);
        return Permission::denied();
    }
    if (!asker.isMemberOf(roomId)) {
        qCritical().noquote() << EngineError::msgUserToRoomRelationNotFound(asker.userId(), roomId);
        return Permission::denied();
    }
    return Permission::granted();
}

Permission mayModeratePublicRoom(const Asker& asker, qint64 roomId)
{
    const User user = asker.findUser(asker.userId());
    if (user.isNull())
        return denials::noSuchUser(asker.userId());
    if (user.m_status != UserStatus::Active)
        return Permission::denied(MustBeActive);

    const Room room = asker.findRoom(roomId);
    if (room.isNull())
        return denials::noSuchRoom(roomId);

    // Looked up for administrators too: their role replaces the moderator flag below, not the
    // membership.
    const UserToRoomRelation membership = asker.findMembership(asker.userId(), roomId);
    if (membership.isNull())
        return denials::notAMember(asker.userId(), roomId);
    // Comes after the membership check, so an outsider learns that he is no member and not what
    // type the room has.
    if (room.m_roomType != RoomType::Public)
        return Permission::denied("The meeting room type expected.");
    if (!membership.m_properties.m_isModerator && !user.m_isAdmin)
        return Permission::denied(MustBeModeratorOrAdmin);
    return Permission::granted();
}

Permission mayDeleteRoom(const Asker& asker, qint64 roomId)
{
    const User user = asker.findUser(asker.userId());
    if (user.isNull())
        return denials::noSuchUser(asker.userId());
    if (user.m_status != UserStatus::Active)
        return Permission::denied(MustBeActive);

    const Room room = asker.findRoom(roomId);
    if (room.isNull())
        return denials::noSuchRoom(roomId);
    // Placed after the room check and before the membership check: an administrator may delete a
    // room he is not in, but not one that does not exist.
    if (user.m_isAdmin)
        return Permission::granted();

    const UserToRoomRelation membership = asker.findMembership(asker.userId(), roomId);
    if (membership.isNull())
        return denials::notAMember(asker.userId(), roomId);
    // Only a public room asks for a moderator. In a private room being a member is enough.
    if (room.m_roomType == RoomType::Public && !membership.m_properties.m_isModerator)
        return Permission::denied(MustBeModeratorOrAdmin);
    return Permission::granted();
}
