// The users and the rooms that the requester can see, and what he may do there.
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/Rooms.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/permissions/PermissionUtil.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/users/UserEngine.h"
#include "http_request_processor/api/JsonBody.h"
#include "http_request_processor/json/JsonConverter.h"
#include "http_request_processor/routes/Routes.h"

namespace routes {
namespace {

constexpr qsizetype UsualSizeOfUser = 250;

// Without a checksum, so that the whole of it comes.
void askForChart(const ApiCall& call, ApiCall::Step<UsersToRoomsChartResponse> then)
{
    call.ask(UsersToRoomsChartRequest(Request::nextRequestId(), QByteArray()), std::move(then));
}

void answerUsers(const ApiCall& call, const UsersToRoomsChartResponse& response)
{
    const FlatSet<qint64> userIds = response.chart().m_userIdToLastModifiedPairs.entityIds();
    const auto toJson = [users = call.engine()->userEngine()->usersByUserIds(userIds)] {
        QJsonArray json;
        for (const User& user : users)
            json.append(JsonConverter::toJson(user));
        return QJsonObject{{"users", json}};
    };
    call.answerOfSize(userIds.size() * UsualSizeOfUser, toJson);
}

void answerRooms(const ApiCall& call, const UsersToRoomsChartResponse& response)
{
    const Engine* engine = call.engine();
    const qint64 userId = call.requesterUserId();
    if (!engine->textMessageEngine()->preloadUnreadTextMessages(userId))
        return call.runLater([response](const ApiCall& call) { answerRooms(call, response); },
                             TextMessageEngine::PreloadPauseMs);

    const FlatSet<qint64> roomIds = response.chart().m_roomIdToLastModifiedPairs.entityIds();
    const auto unread = engine->textMessageEngine()->unreadTextMessagesSummaryByUserId(userId);
    QJsonArray rooms;
    for (const Room& room : engine->roomEngine()->roomsByRoomIds(roomIds))
        rooms.append(JsonConverter::roomAsSeenBy(userId, room, unread, engine));
    call.answer(QJsonObject{{"rooms", rooms}});
}

void findOrCreatePrivateRoom(const ApiCall& call, qint64 userId)
{
    // The gate would refuse to create one that exists.
    const Room room = call.engine()->roomEngine()->findPrivateRoomByUserIds(call.requesterUserId(), userId);
    if (!room.isNull())
        return call.answer(QJsonObject{{"roomId", room.m_roomId}});

    const auto answer = [userId](const ApiCall& call, const CreatePrivateRoomResponse& response) {
        if (response.createdRoomId() < 1)
            return call.answer(JsonResponse::badRequest(EngineError::msgUserNotFoundByUserId(userId)));
        call.answer(QJsonObject{{"roomId", response.createdRoomId()}});
    };
    call.ask<CreatePrivateRoomResponse>(CreatePrivateRoomRequest(Request::nextRequestId(), userId), answer);
}

} // namespace

void getUsers(const ApiCall& call)
{
    askForChart(call, answerUsers);
}

void getRooms(const ApiCall& call)
{
    askForChart(call, answerRooms);
}

void postRooms(const ApiCall& call)
{
    JsonBody::read(call, [](const ApiCall& call, const QJsonObject& json) {
        const int roomType = json["roomType"].toInt(-1);
        if (!RoomType::isKnown(roomType))
            return call.answer(JsonResponse::badRequest("Invalid or missing 'roomType' parameter"));
        if (roomType == RoomType::Public)
            return call.answer(JsonResponse::badRequest("Creation of Public Rooms are not yet supported"));
        findOrCreatePrivateRoom(call, json["userId"].toInteger(-1));
    });
}

// Needs no gate: of a room that is not his the requester learns that he may do nothing.
void getRoomPermissions(const ApiCall& call, qint64 roomId)
{
    const RoomPermissions permissions =
        PermissionUtil::finalPersonalRoomPermissions(call.requesterUserId(), roomId, call.engine());
    const QJsonObject json = {{"roomId", roomId}, {"permissions", JsonConverter::toJson(permissions)}};
    call.answer(QJsonObject{{"roomPermissions", json}});
}

} // namespace routes
