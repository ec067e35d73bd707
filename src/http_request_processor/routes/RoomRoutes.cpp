// The users and the rooms that the requester can see, and what he may do there.
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/Rooms.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/permissions/PermissionUtil.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/RoomsDisplayNamesWatcher.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "http_request_processor/api/JsonBody.h"
#include "http_request_processor/json/JsonConverter.h"
#include "http_request_processor/routes/Routes.h"

namespace routes {
namespace {

constexpr qsizetype UsualSizeOfUser = 250;
constexpr qsizetype UsualSizeOfRoom = 330;

LongWork<> answerUsers(ApiCall call, FlatSet<qint64> userIds)
{
    QList<User> users;
    for (const qint64 userId : userIds) {
        if (const User user = call.engine()->userEngine()->findUserByUserId(userId); !user.isNull())
            users.append(user);
        co_await giveWay();
    }
    const auto toJson = [users] {
        QJsonArray json;
        for (const User& user : users)
            json.append(JsonConverter::toJson(user));
        return QJsonObject{{"users", json}};
    };
    call.answerOfSize(users.size() * UsualSizeOfUser, toJson);
}

// Finding them can take a query for each room. Whether one that was found earlier is still the last can be
// told without.
class LastMessages
{
public:
    explicit LastMessages(const TextMessageEngine* messages) : m_messages(messages) {}

    // With the time of its creation. The id is 0 if there is none.
    IdAndTime in(qint64 roomId)
    {
        const EntityIdToLastModifiedMap ids = m_messages->textMessageIdToLastModifiedMap(roomId);
        if (ids.isEmpty())
            return {};
        const qint64 newestId = (ids.end() - 1)->id;
        Found& found = m_foundByRoomId[roomId];
        if (found.m_messageCount != ids.size() || found.m_newestId != newestId) {
            const TextMessage last = m_messages->lastTopLevelTextMessageInRoom(roomId);
            found = {ids.size(), newestId, {last.m_textMessageId, last.m_createdUtcMillis}};
        }
        return found.m_last;
    }

private:
    // New ids are always higher. So with these two the same, all ids in the room are.
    struct Found
    {
        qsizetype m_messageCount = 0;
        qint64 m_newestId = 0;
        IdAndTime m_last;
    };

    const TextMessageEngine* m_messages;
    QHash<qint64, Found> m_foundByRoomId;
};

// A user may have tens of thousands of rooms. What takes long is looked up while others are served. Then the
// whole answer is taken from one moment: of all that has happened by then the client may have heard already.
LongWork<> answerRooms(ApiCall call)
{
    const Engine* engine = call.engine();
    const TextMessageEngine* messages = engine->textMessageEngine();
    RoomsDisplayNamesWatcher* names = engine->roomsDisplayNamesWatcher();
    const qint64 userId = call.requesterUserId();
    LongWork<> loading = messages->loadRooms();
    co_await loading;

    LastMessages lastMessages(messages);
    const FlatSet<qint64> roomIds = engine->userToRoomRelationEngine()->roomIdsByUserId(userId);
    for (const qint64 roomId : roomIds) {
        lastMessages.in(roomId);
        names->roomDisplayName(roomId, userId);
        co_await giveWay();
    }
    while (!messages->preloadUnreadTextMessages(userId))
        co_await pauseFor(TextMessageEngine::PreloadPauseMs);

    const auto memberships = engine->userToRoomRelationEngine()->userToRoomRelationsByUserId(userId);
    QList<std::pair<QString, IdAndTime>> namesAndLastMessages;
    namesAndLastMessages.reserve(memberships.size());
    for (const UserToRoomRelation& own : memberships)
        namesAndLastMessages.append(
            {names->roomDisplayName(own.m_roomId, userId), lastMessages.in(own.m_roomId)});

    const auto toJson = [=, rooms = engine->roomEngine()->allRooms(),
                         unread = messages->unreadTextMessagesSummaryByUserId(userId)] {
        QJsonArray json;
        for (const UserToRoomRelation& own : memberships) {
            const auto& [name, lastMessage] = namesAndLastMessages.at(json.size());
            json.append(JsonConverter::toJson(rooms.find(own.m_roomId), own, name,
                                              unread.unreadTextMessagesByRoomCount(own.m_roomId),
                                              lastMessage));
        }
        return QJsonObject{{"rooms", json}};
    };
    call.answerOfSize(memberships.size() * UsualSizeOfRoom, toJson);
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
    // Without a checksum, so that the whole of it comes.
    const auto answer = [](const ApiCall& call, const UsersToRoomsChartResponse& response) {
        const FlatSet<qint64> userIds = response.chart().m_userIdToLastModifiedPairs.entityIds();
        call.runWithPlaceFor(userIds.size() * UsualSizeOfUser, [userIds](const ApiCall& call) {
            call.runInSlices(answerUsers(call, userIds));
        });
    };
    call.ask<UsersToRoomsChartResponse>(UsersToRoomsChartRequest(Request::nextRequestId(), QByteArray()),
                                        answer);
}

void getRooms(const ApiCall& call)
{
    const FlatSet<qint64> roomIds =
        call.engine()->userToRoomRelationEngine()->roomIdsByUserId(call.requesterUserId());
    call.runWithPlaceFor(roomIds.size() * UsualSizeOfRoom,
                         [](const ApiCall& call) { call.runInSlices(answerRooms(call)); });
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
