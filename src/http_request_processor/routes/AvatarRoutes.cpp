// The small pictures of users, which are those of their private rooms too.
#include "client_server_protocol/messages/Pictures.h"
#include "client_server_protocol/messages/Rooms.h"
#include "http_request_processor/routes/Routes.h"
#include "http_server_core/HttpResponse.h"

namespace routes {
namespace {

void answerPicture(const ApiCall& call, const QByteArray& jpeg)
{
    HttpResponse* response = call.response();
    response->setContentType("image/jpeg");
    response->headers().append("Content-Disposition", R"(inline; filename="avatar.jpg")");
    response->send(jpeg);
}

// A user without a picture has one of no bytes.
void answerUserAvatar(const ApiCall& call, const UserThumbnailsResponse& response)
{
    if (response.userThumbnails().isEmpty())
        return call.answer(JsonResponse::notFound());
    answerPicture(call, response.userThumbnails().first());
}

void answerFirstPicture(const ApiCall& call, const UserThumbnailsResponse& response)
{
    for (const QByteArray& jpeg : response.userThumbnails()) {
        if (!jpeg.isEmpty())
            return answerPicture(call, jpeg);
    }
    call.answer(JsonResponse::notFound());
}

void answerRoomAvatar(const ApiCall& call, const RoomsByRoomIdsResponse& response)
{
    if (response.rooms().isEmpty() || response.rooms().first().m_roomType != RoomType::Private)
        return call.answer(JsonResponse::notFound());

    // Asked for by a protocol request too, since a thumbnail may still have to be made, which is work for the
    // pool.
    FlatSet<qint64> others = response.userToRoomRelations().userIds();
    others.remove(call.requesterUserId());
    call.ask<UserThumbnailsResponse>(UserThumbnailsRequest(Request::nextRequestId(), others),
                                     answerFirstPicture);
}

} // namespace

void getUserAvatar(const ApiCall& call, qint64 userId)
{
    call.ask<UserThumbnailsResponse>(UserThumbnailsRequest(Request::nextRequestId(), {userId}),
                                     answerUserAvatar);
}

void getRoomAvatar(const ApiCall& call, qint64 roomId)
{
    call.ask<RoomsByRoomIdsResponse>(RoomsByRoomIdsRequest(Request::nextRequestId(), {roomId}),
                                     answerRoomAvatar);
}

} // namespace routes
