// Rooms are created, cloned, changed, emptied and deleted. Their members hear of it from the server, which
// listens to the engine.
#include "client_server_protocol/messages/Permissions.h"
#include "client_server_protocol/messages/Rooms.h"
#include "common/TimeUtil.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/deletion/DeletionKeeper.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"
#include "server/TarnelServer.h"

#include <QDateTime>

namespace handlers {
namespace {

// Everybody may be in a room. The members of its clone then join in slices.
constexpr qsizetype MaxMembersClonedAtOnce = 1000;

ResponseError roomNotFound(qint64 roomId)
{
    return ResponseError(EngineError::msgRoomNotFoundByRoomId(roomId));
}

// Only builds the room, with a fresh id and default properties; nothing is stored until it is
// handed to the engine. Creation and last change get the same moment, as the clock is read once.
Room newPublicRoom(const QString& name, RoomEngine* rooms)
{
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    return Room::of(rooms->nextRoomId(), RoomType::Public, name, RoomProperties(), now, now);
}

// Stores a room together with its first members in one call and builds the response of either kind
// of creation: the new room's id on success, an error otherwise.
template<class Response>
Response store(qint32 requestId, const Room& room, const UserToRoomRelationSet& members, RoomEngine* rooms)
{
    if (!rooms->createRoom(room, members))
        return Response(requestId, ResponseError("Cannot create room in database."));
    return Response(requestId, room.m_roomId);
}

// Reads a room, lets the caller alter it, stamps it and writes it back. As the change runs before
// this returns, callers may capture their request by reference. An unknown room is answered with
// an error and nothing is written.
template<class Change>
ResponseError changeRoom(qint64 roomId, const RequestContext& context, Change change)
{
    RoomEngine* rooms = context.engine()->roomEngine();
    Room room = rooms->findRoomByRoomId(roomId);
    if (room.isNull())
        return roomNotFound(roomId);

    change(room);
    // Stamped after the change, from the room's previous time of change. Clients compare these
    // times to see which rooms they must fetch again, so a change stored without a new stamp could
    // escape them.
    room.m_lastModifiedUtcMillis = TimeUtil::timeOfNextChange(room.m_lastModifiedUtcMillis);
    rooms->updateRoom(room);
    return ResponseError();
}

// Unlike the other changes, one that changes nothing is not stored.
ResponseError setFlag(qint64 roomId, bool RoomProperties::*flag, bool value, const RequestContext& context)
{
    // Looked up once more in changeRoom. An unknown room is logged here and then falls through to
    // changeRoom, which answers with the error.
    const Room stored = context.engine()->roomEngine()->findRoomByRoomId(roomId);
    if (stored.isNull())
        qCritical().noquote() << EngineError::msgRoomNotFoundByRoomId(roomId);
    else if (stored.m_properties.*flag == value)
        return ResponseError();
    // The pointer to member lets one function serve three flags. If the flag is true and true is
    // requested, this is not reached, so the time of last change stays as it was and the answer is
    // still a success.
    return changeRoom(roomId, context, [&](Room& room) { room.m_properties.*flag = value; });
}

// With a user who does not exist there is no room, which clients are told by the id 0.
CreatePrivateRoomResponse createPrivateRoom(const CreatePrivateRoomRequest& request,
                                            const RequestContext& context)
{
    RoomEngine* rooms = context.engine()->roomEngine();
    const Room room = rooms->findPrivateRoomByUserIds(context.userId(), request.userId());
    if (room.isNull()) {
        if (!rooms->createPrivateRoom(context.userId(), request.userId()))
            return CreatePrivateRoomResponse(request.requestId(), qint64(0));
        // The creation tells only whether it succeeded, so the room is searched again to learn its
        // id.
        const Room created = rooms->findPrivateRoomByUserIds(context.userId(), request.userId());
        return CreatePrivateRoomResponse(request.requestId(), created.m_roomId);
    }

    // The gate refuses a second room for two users: only a request made inside this process gets here.
    UserToRoomRelationEngine* memberships = context.engine()->userToRoomRelationEngine();
    UserToRoomRelation own =
        memberships->findUserToRoomRelationByUserIdAndRoomId(context.userId(), room.m_roomId);
    // An existing room can be opened again only if the requester has archived it; otherwise the
    // request is an error.
    if (!own.m_properties.m_isArchived)
        return {request.requestId(), ResponseError("UserToRoomRelationState::Abandoned expected")};

    // Everything is reset, not just the archived flag: a muted room, for example, comes back with
    // its notifications at their default. The other user's membership is not touched.
    own.m_properties = UserToRoomRelationProperties();
    memberships->updateUserToRoomRelation(own);
    return CreatePrivateRoomResponse(request.requestId(), room.m_roomId);
}

CreatePublicRoomResponse createPublicRoom(const CreatePublicRoomRequest& request,
                                          const RequestContext& context)
{
    const QString name = request.roomName().trimmed();
    // Checked after trimming, so a name of blanks alone is refused, and the trimmed name is the
    // one stored.
    if (name.isEmpty())
        return {request.requestId(), ResponseError("Room name is empty.")};

    RoomEngine* rooms = context.engine()->roomEngine();
    const Room room = newPublicRoom(name, rooms);
    auto creator = UserToRoomRelation::of(context.userId(), room.m_roomId, UserToRoomRelationProperties());
    // The creator is the only member at first, so without this the room would start with no
    // moderator.
    creator.m_properties.m_isModerator = true;
    return store<CreatePublicRoomResponse>(request.requestId(), room, {creator}, rooms);
}

// Makes a new room with the members of an existing one. A small room is stored at once and
// answered here; a large one is left to the engine, which gets the reply along with it.
void clonePublicRoom(const ClonePublicRoomRequest& request, const RequestContext& context,
                     Reply<ClonePublicRoomResponse> reply)
{
    RoomEngine* rooms = context.engine()->roomEngine();
    UserToRoomRelationEngine* memberships = context.engine()->userToRoomRelationEngine();
    const qint64 sourceId = request.roomIdToBeCloned();
    if (rooms->findRoomByRoomId(sourceId).isNull())
        return reply.send({request.requestId(), roomNotFound(sourceId)});

    // The clone starts with default room properties: specific permissions and the flags for
    // joining and leaving are not taken over from the source.
    const Room clone = newPublicRoom(request.clonedRoomName(), rooms);
    UserToRoomRelation founder =
        memberships->findUserToRoomRelationByUserIdAndRoomId(context.userId(), sourceId);
    // The requester becomes moderator of the clone even if he is none in the source.
    founder.m_properties.m_isModerator = true;
    const UserToRoomRelationSet members = memberships->userToRoomRelationsByRoomId(sourceId);
    // A source with 1000 members is still cloned at once; one with 1001 takes the other way.
    if (members.size() > MaxMembersClonedAtOnce) {
        const ClonePublicRoomResponse response(request.requestId(), clone.m_roomId);
        // The members are passed as they stand in the source, with the clone beside them. The
        // response is captured by copy because it is sent only after this function may have ended.
        return memberships->createLargeRoom(clone, founder, members,
                                            reply.sendInTurn([response] { return response; }));
    }

    QList<UserToRoomRelation> newMembers = members.toList() + QList{founder};
    // The copied memberships still name the source room and must be pointed at the clone before
    // they are stored. The rest of each one, such as its moderator flag and personal permissions,
    // is carried over.
    for (UserToRoomRelation& member : newMembers)
        member.m_roomId = clone.m_roomId;
    reply.send(store<ClonePublicRoomResponse>(request.requestId(), clone, newMembers, rooms));
}

// Always stores and stamps the room, even if the new name equals the old one, because it goes
// through changeRoom and not setFlag.
RenamePublicRoomResponse renamePublicRoom(const RenamePublicRoomRequest& request,
                                          const RequestContext& context)
{
    const auto rename = [&](Room& room) { room.m_roomName = request.roomName(); };
    return {request.requestId(), changeRoom(request.roomId(), context, rename)};
}

SetSpecificRoomPermissionsResponse setPermissions(const SetSpecificRoomPermissionsRequest& request,
                                                  const RequestContext& context)
{
    const auto change = [&](Room& room) {
        // Replaces the room's permissions as a whole; those of single members are kept in their
        // memberships and do not change here.
        room.m_properties.m_specificRoomPermissions = request.specificRoomPermissions();
    };
    return {request.requestId(), changeRoom(request.roomId(), context, change)};
}

SetAutoAddNewUsersToRoomResponse setAutoAdd(const SetAutoAddNewUsersToRoomRequest& request,
                                            const RequestContext& context)
{
    return {request.requestId(), setFlag(request.roomId(), &RoomProperties::m_autoAddNewUsersToThisRoom,
                                         request.autoAddNewUsersToRoom(), context)};
}

SetCanUsersSelfAddToRoomResponse setSelfAdd(const SetCanUsersSelfAddToRoomRequest& request,
                                            const RequestContext& context)
{
    return {request.requestId(), setFlag(request.roomId(), &RoomProperties::m_canUserSelfAddToThisRoom,
                                         request.canUsersSelfAddToRoom(), context)};
}

SetCanUsersSelfRemoveFromRoomResponse setSelfRemove(const SetCanUsersSelfRemoveFromRoomRequest& request,
                                                    const RequestContext& context)
{
    return {request.requestId(), setFlag(request.roomId(), &RoomProperties::m_canUserSelfRemoveFromThisRoom,
                                         request.canUsersSelfRemoveFromRoom(), context)};
}

void deleteRoom(const DeleteRoomRequest& request, const RequestContext& context,
                Reply<DeleteRoomResponse> reply)
{
    // Checked first, so that an unknown room is answered at once and no deletion is begun.
    if (context.engine()->roomEngine()->findRoomByRoomId(request.roomId()).isNull())
        return reply.send(DeleteRoomResponse(request.requestId(), roomNotFound(request.roomId())));

    // Runs later than this function, so it holds the ids and the context by value. The log line is
    // therefore written when the answer is made, not when the deletion is asked for, and the
    // user's name is looked up at that time.
    const auto answer = [requestId = request.requestId(), roomId = request.roomId(), context] {
        const User requester = context.engine()->userEngine()->findUserByUserId(context.userId());
        qDebug().noquote() << QString("Room Deleted, room ID: '%1', user '%2'")
                                  .arg(QString::number(roomId), requester.m_userName);
        return DeleteRoomResponse(requestId);
    };
    context.engine()->deletionKeeper()->deleteRoom(request.roomId(), reply.sendInTurn(answer));
}

ClearChatHistoryResponse clearChatHistory(const ClearChatHistoryRequest& request,
                                          const RequestContext& context)
{
    // Only the time range is handed over, in local time and counted by when top-level messages
    // were created. The keeper gets no reply to send, so the response goes out as soon as this
    // call returns.
    context.engine()->deletionKeeper()->clearHistory(
        request.roomId(), request.toLocalTimeTopLevelTextMessageCreatedTimeRange());
    return ClearChatHistoryResponse(request.requestId());
}

} // namespace

HandlerRows roomRows()
{
    // Clearing the history stands under the same gate as deleting the room, not under the
    // moderators' gate that the five changes of a room share.
    return {
        on(gate::createPrivateRoom, createPrivateRoom),
        on(gate::createPublicRoom, createPublicRoom),
        on(gate::cloneRoom, clonePublicRoom),
        on(gate::moderateRoom, renamePublicRoom),
        on(gate::moderateRoom, setPermissions),
        on(gate::moderateRoom, setAutoAdd),
        on(gate::moderateRoom, setSelfAdd),
        on(gate::moderateRoom, setSelfRemove),
        on(gate::deleteRoom, deleteRoom),
        on(gate::deleteRoom, clearChatHistory),
    };
}

} // namespace handlers
