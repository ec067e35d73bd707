// Users join and leave public rooms, moderators say what a member may do, and a member archives, pins or
// mutes a room for himself.
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/Permissions.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"

namespace handlers {
namespace {

using Properties = UserToRoomRelationProperties;

// The new member starts with default properties: nothing is taken over from an earlier membership
// in the room.
ResponseError addMember(qint64 userId, qint64 roomId, const RequestContext& context)
{
    const bool isAdded = context.engine()->userToRoomRelationEngine()->createUserToRoomRelation(
        UserToRoomRelation::of(userId, roomId, Properties()));
    // An empty ResponseError stands for success here and in changeMembership, so callers can put
    // the result into their response without looking at it.
    return isAdded ? ResponseError() : ResponseError("Cannot add user to room in database.");
}

// Reads a membership, lets the caller alter its properties and writes it back. The change is
// called before this function returns, which is why the callers' lambdas may capture their request
// by reference.
template<class Change>
ResponseError changeMembership(qint64 userId, qint64 roomId, const RequestContext& context, Change change)
{
    UserToRoomRelationEngine* memberships = context.engine()->userToRoomRelationEngine();
    UserToRoomRelation membership = memberships->findUserToRoomRelationByUserIdAndRoomId(userId, roomId);
    // Without a membership there is nothing to change: the change is not called, nothing is
    // created, and the error names the user and the room.
    if (membership.isNull())
        return ResponseError(EngineError::msgUserToRoomRelationNotFound(userId, roomId));

    change(membership.m_properties);
    // The change was made on a local copy, so it takes effect only through this call.
    memberships->updateUserToRoomRelation(membership);
    return ResponseError();
}

// The user who joins is the one named in the request, who need not be the requester; whether that
// is allowed is for the gate to say.
AddUserToPublicRoomResponse addToRoom(const AddUserToPublicRoomRequest& request,
                                      const RequestContext& context)
{
    return {request.requestId(), addMember(request.userId(), request.roomId(), context)};
}

// The gate has admitted every one of the rooms, or none. What it has admitted is carried out, whatever the
// requester loses meanwhile: a refusal would leave half of it behind.
void addToRooms(const AddUserToPublicRoomsRequest& request, const RequestContext& context,
                Reply<AddUserToPublicRoomsResponse> reply)
{
    // The answer is built after this function may have returned, so it holds copies of the id and
    // the rooms, not references to the request. It lists the rooms as they were requested.
    const auto answer = [requestId = request.requestId(), roomIds = request.roomIds()] {
        return AddUserToPublicRoomsResponse(requestId, roomIds.toList());
    };
    // Nothing is replied here directly; the engine is handed the reply along with the work.
    context.engine()->userToRoomRelationEngine()->joinRooms(request.userId(), request.roomIds(),
                                                            reply.sendInTurn(answer));
}

RemoveUserFromPublicRoomResponse removeFromRoom(const RemoveUserFromPublicRoomRequest& request,
                                                const RequestContext& context)
{
    UserToRoomRelationEngine* memberships = context.engine()->userToRoomRelationEngine();
    // Removing somebody twice is an error the second time, not a silent success.
    if (memberships->findUserToRoomRelationByUserIdAndRoomId(request.userId(), request.roomId()).isNull())
        return {request.requestId(), ResponseError("User already removed from room")};

    memberships->deleteUserToRoomRelationByUserIdAndRoomId(request.userId(), request.roomId());
    return RemoveUserFromPublicRoomResponse(request.requestId());
}

// Sets or clears the flag of the target user with the same handler, depending on the request; his
// other properties stay as they are.
SetPublicRoomModeratorResponse setModerator(const SetPublicRoomModeratorRequest& request,
                                            const RequestContext& context)
{
    const auto change = [&](Properties& properties) { properties.m_isModerator = request.isModerator(); };
    return {request.requestId(), changeMembership(request.targetUserId(), request.roomId(), context, change)};
}

SetPersonalRoomPermissionsResponse setPermissions(const SetPersonalRoomPermissionsRequest& request,
                                                  const RequestContext& context)
{
    const auto change = [&](Properties& properties) {
        // The permissions are replaced as a whole, not merged: what the request leaves out is not
        // kept from before.
        properties.m_personalRoomPermissions = request.personalRoomPermissions();
    };
    return {request.requestId(), changeMembership(request.userId(), request.roomId(), context, change)};
}

// A room is never both archived and pinned: whichever is set or cleared, the other is cleared.
SetRoomArchivedResponse setArchived(const SetRoomArchivedRequest& request, const RequestContext& context)
{
    const auto change = [&](Properties& properties) {
        properties.m_isArchived = request.isRoomArchived();
        properties.m_isPinned = false;
    };
    // The membership is looked up by the requester's own id, so he can archive a room only for
    // himself. Pinning and muting do the same.
    return {request.requestId(), changeMembership(context.userId(), request.roomId(), context, change)};
}

SetRoomPinnedResponse setPinned(const SetRoomPinnedRequest& request, const RequestContext& context)
{
    // The counterpart of the change in setArchived. Pinning an archived room brings it out of the
    // archive, and so does a request to unpin it. Both handlers must keep touching both flags, or
    // a room could end up with the two set.
    const auto change = [&](Properties& properties) {
        properties.m_isPinned = request.isRoomPinned();
        properties.m_isArchived = false;
    };
    return {request.requestId(), changeMembership(context.userId(), request.roomId(), context, change)};
}

// Muting is independent of the pair above: an archived or pinned room stays so when its
// notifications are muted.
SetRoomNotificationsMutedResponse setMuted(const SetRoomNotificationsMutedRequest& request,
                                           const RequestContext& context)
{
    const auto change = [&](Properties& properties) {
        properties.m_isNotificationsMuted = request.isRoomNotificationsMuted();
    };
    return {request.requestId(), changeMembership(context.userId(), request.roomId(), context, change)};
}

} // namespace

// Each gate is tied to its handler here, and the handlers rely on it for the question who may act
// on whom. The three changes a member makes for himself share one gate.
HandlerRows membershipRows()
{
    // clang-format off
    return {
        on(gate::addToRoom, addToRoom),
        on(gate::addToRooms, addToRooms),
        on(gate::removeFromRoom, removeFromRoom),
        on(gate::setModerator, setModerator),
        on(gate::moderateRoom, setPermissions),
        on(gate::pinArchiveOrMute, setArchived),
        on(gate::pinArchiveOrMute, setPinned),
        on(gate::pinArchiveOrMute, setMuted),
    };
    // clang-format on
}

} // namespace handlers
