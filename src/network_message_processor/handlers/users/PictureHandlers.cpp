// The pictures of users and rooms. Every user may see every one of them.
#include "client_server_protocol/messages/Pictures.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/RoomPictureEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "engine/users/UserPictureEngine.h"
#include "model/SizeLimits.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"

namespace handlers {
namespace {

constexpr qint64 NoPictureUtcMillis = -1;

// The picture is loaded only if the client's copy is of another time.
template<class Response, class Load>
LongWork<Response> answerWithPicture(qint32 requestId, qint64 ownerId, qint64 storedUtcMillis,
                                     qint64 clientsUtcMillis, Load load)
{
    const Response notFound(requestId, PictureStatus::StatusNotFound, ownerId, {});
    if (storedUtcMillis == NoPictureUtcMillis)
        co_return notFound;
    if (storedUtcMillis == clientsUtcMillis)
        co_return Response(requestId, PictureStatus::StatusNotModified, ownerId, {});

    const auto picture = load(ownerId);
    const Response response(requestId, PictureStatus::CreatedOrUpdated, ownerId, picture);
    if (picture.m_imageData.size() <= PictureLimit.max())
        co_return response;

    // There was no limit once. Whether such a picture still fits into a frame, its compression will show.
    auto packing = onPool([response] { return response.toByteArray(Compression::Allowed).size(); });
    const qsizetype packedSize = co_await packing;
    co_return packedSize <= DataFrame::MaxPayloadSize ? response : notFound;
}

Reading<UserPictureResponse> userPicture(UserPictureRequest request, RequestContext context)
{
    const UserPictureEngine* pictures = context.engine()->userPictureEngine();
    return answerWithPicture<UserPictureResponse>(
        request.requestId(), request.userId(),
        pictures->userPictureLastModifiedUtcMillisByUserId(request.userId()),
        request.userPictureLastModifiedUtcMillis(),
        [pictures](qint64 userId) { return pictures->findUserPictureByUserId(userId); });
}

Reading<RoomPictureResponse> roomPicture(RoomPictureRequest request, RequestContext context)
{
    const RoomPictureEngine* pictures = context.engine()->roomPictureEngine();
    return answerWithPicture<RoomPictureResponse>(
        request.requestId(), request.roomId(),
        pictures->roomPictureLastModifiedUtcMillisByRoomId(request.roomId()),
        request.roomPictureLastModifiedUtcMillis(),
        [pictures](qint64 roomId) { return pictures->findRoomPictureByRoomId(roomId); });
}

Reading<UserPicturesChecksumResponse> userPicturesChecksum(UserPicturesChecksumRequest request,
                                                           RequestContext context)
{
    const Engine* engine = context.engine();
    const UserPictureEngine* pictures = engine->userPictureEngine();
    while (!pictures->preloadPictureTimes(engine->userEngine()->allUsers().userIds()))
        co_await nextTurn();

    const FlatSet<qint64> allIds = engine->userEngine()->allUsers().userIds();
    const FlatSet<qint64> nearIds =
        engine->userToRoomRelationEngine()->userIdsByMutualRooms(context.userId());
    co_return UserPicturesChecksumResponse(request.requestId(),
                                           pictures->usersPicturesChecksumByUsersIds(nearIds),
                                           pictures->usersPicturesChecksumByUsersIds(allIds));
}

Reading<RoomPicturesChecksumResponse> roomPicturesChecksum(RoomPicturesChecksumRequest request,
                                                           RequestContext context)
{
    const Engine* engine = context.engine();
    const RoomPictureEngine* pictures = engine->roomPictureEngine();
    const auto roomIds = [=] {
        return engine->userToRoomRelationEngine()->roomIdsByUserId(context.userId());
    };
    while (!pictures->preloadPictureTimes(roomIds()))
        co_await nextTurn();
    co_return RoomPicturesChecksumResponse(request.requestId(),
                                           pictures->roomPicturesChecksumByRoomIds(roomIds()));
}

SetUserPictureResponse setUserPicture(const SetUserPictureRequest& request, const RequestContext& context)
{
    const qint64 userId = request.userId();
    if (context.engine()->userEngine()->findUserByUserId(userId).isNull())
        return {request.requestId(), ResponseError(EngineError::msgUserNotFoundByUserId(userId))};

    UserPictureEngine* pictures = context.engine()->userPictureEngine();
    if (request.userPictureData().isEmpty())
        pictures->deleteUserPictureByUserId(userId);
    else
        pictures->createOrUpdateUserPicture(userId, request.userPictureData(),
                                            request.userPictureProperties());
    return SetUserPictureResponse(request.requestId());
}

SetRoomPictureResponse setRoomPicture(const SetRoomPictureRequest& request, const RequestContext& context)
{
    const qint64 roomId = request.roomId();
    if (context.engine()->roomEngine()->findRoomByRoomId(roomId).isNull())
        return {request.requestId(), ResponseError(EngineError::msgRoomNotFoundByRoomId(roomId))};

    RoomPictureEngine* pictures = context.engine()->roomPictureEngine();
    if (request.roomPictureData().isEmpty())
        pictures->deleteRoomPictureByRoomId(roomId);
    else
        pictures->createOrUpdateRoomPicture(roomId, request.roomPictureData(),
                                            request.roomPictureProperties());
    return SetRoomPictureResponse(request.requestId());
}

} // namespace

HandlerRows pictureRows()
{
    // clang-format off
    return {
        on(gate::always, userPicture),
        on(gate::always, roomPicture),
        on(gate::always, userPicturesChecksum),
        on(gate::always, roomPicturesChecksum),
        on(gate::updateProfile, setUserPicture),
        on(gate::moderateRoom, setRoomPicture),
    };
    // clang-format on
}

} // namespace handlers
