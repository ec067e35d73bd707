// The pictures of users and rooms. Every user may see every one of them.
#include "client_server_protocol/messages/Pictures.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/PictureLimit.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/RoomPictureEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "engine/users/UserPictureEngine.h"
#include "network_message_processor/LongWork.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"

namespace handlers {
namespace {

constexpr qint64 NoPictureUtcMillis = -1;
constexpr char PictureTooLarge[] = "Picture is too large.";

// The picture is loaded only if the client's copy is of another time.
template<class Response, class Load>
void answerWithPicture(Reply<Response> reply, qint32 requestId, qint64 ownerId, qint64 storedUtcMillis,
                       qint64 clientsUtcMillis, Load load)
{
    const Response notFound(requestId, PictureStatus::StatusNotFound, ownerId, {});
    if (storedUtcMillis == NoPictureUtcMillis)
        return reply.send(notFound);
    if (storedUtcMillis == clientsUtcMillis)
        return reply.send(Response(requestId, PictureStatus::StatusNotModified, ownerId, {}));

    const auto picture = load();
    const Response response(requestId, PictureStatus::CreatedOrUpdated, ownerId, picture);
    if (picture.m_imageData.size() <= MaxPictureSize)
        return reply.send(response);

    // There was no limit once. Whether such a picture still fits into a frame, its compression will show.
    reply.sendFromPool([response, notFound] {
        const qsizetype size = response.toByteArray(Compression::Allowed).size();
        return size <= DataFrame::MaxPayloadSize ? response : notFound;
    });
}

void userPicture(const UserPictureRequest& request, const RequestContext& context,
                 Reply<UserPictureResponse> reply)
{
    const UserPictureEngine* pictures = context.engine()->userPictureEngine();
    const qint64 userId = request.userId();
    answerWithPicture(std::move(reply), request.requestId(), userId,
                      pictures->userPictureLastModifiedUtcMillisByUserId(userId),
                      request.userPictureLastModifiedUtcMillis(),
                      [&] { return pictures->findUserPictureByUserId(userId); });
}

void roomPicture(const RoomPictureRequest& request, const RequestContext& context,
                 Reply<RoomPictureResponse> reply)
{
    const RoomPictureEngine* pictures = context.engine()->roomPictureEngine();
    const qint64 roomId = request.roomId();
    answerWithPicture(std::move(reply), request.requestId(), roomId,
                      pictures->roomPictureLastModifiedUtcMillisByRoomId(roomId),
                      request.roomPictureLastModifiedUtcMillis(),
                      [&] { return pictures->findRoomPictureByRoomId(roomId); });
}

void userPicturesChecksum(const UserPicturesChecksumRequest& request, const RequestContext& context,
                          Reply<UserPicturesChecksumResponse> reply)
{
    readInSlices(context, [=, requestId = request.requestId(),
                           reply = std::make_shared<Reply<UserPicturesChecksumResponse>>(std::move(reply))] {
        const Engine* engine = context.engine();
        const UserPictureEngine* pictures = engine->userPictureEngine();
        const FlatSet<qint64> allIds = engine->userEngine()->allUsers().userIds();
        if (!pictures->preloadPictureTimes(allIds))
            return Progress::Unfinished;

        const FlatSet<qint64> nearIds =
            engine->userToRoomRelationEngine()->userIdsByMutualRooms(context.userId());
        reply->send(UserPicturesChecksumResponse(requestId,
                                                 pictures->usersPicturesChecksumByUsersIds(nearIds),
                                                 pictures->usersPicturesChecksumByUsersIds(allIds)));
        return Progress::Done;
    });
}

void roomPicturesChecksum(const RoomPicturesChecksumRequest& request, const RequestContext& context,
                          Reply<RoomPicturesChecksumResponse> reply)
{
    readInSlices(context, [=, requestId = request.requestId(),
                           reply = std::make_shared<Reply<RoomPicturesChecksumResponse>>(std::move(reply))] {
        const Engine* engine = context.engine();
        const RoomPictureEngine* pictures = engine->roomPictureEngine();
        const FlatSet<qint64> roomIds = engine->userToRoomRelationEngine()->roomIdsByUserId(context.userId());
        if (!pictures->preloadPictureTimes(roomIds))
            return Progress::Unfinished;

        reply->send(
            RoomPicturesChecksumResponse(requestId, pictures->roomPicturesChecksumByRoomIds(roomIds)));
        return Progress::Done;
    });
}

SetUserPictureResponse setUserPicture(const SetUserPictureRequest& request, const RequestContext& context)
{
    const qint64 userId = request.userId();
    if (context.engine()->userEngine()->findUserByUserId(userId).isNull())
        return {request.requestId(), ResponseError(EngineError::msgUserNotFoundByUserId(userId))};
    if (request.userPictureData().size() > MaxPictureSize)
        return {request.requestId(), ResponseError(PictureTooLarge)};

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
    if (request.roomPictureData().size() > MaxPictureSize)
        return {request.requestId(), ResponseError(PictureTooLarge)};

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
