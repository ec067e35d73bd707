// A client brings its users, rooms and memberships into step. The chart tells it which there are and when
// they were last changed; then it fetches by id those that it lacks (users: UserLookupHandlers.cpp).
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/Rooms.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/rooms/UsersToRoomsCharts.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"

namespace handlers {
namespace {

Reading<UsersToRoomsChartResponse> usersToRoomsChart(UsersToRoomsChartRequest request, RequestContext context)
{
    LongWork<> loading = context.engine()->textMessageEngine()->loadRooms();
    co_await loading;

    UsersToRoomsCharts* charts = context.engine()->usersToRoomsCharts();
    const qint64 userId = context.userId();
    if (charts->isKnownToBeCurrent(userId, request.slaveChartChecksum()))
        co_return UsersToRoomsChartResponse(request.requestId(), UsersToRoomsChart());

    LongWork<> preparation = charts->prepareChartOf(userId);
    co_await preparation;
    const UsersToRoomsChart chart = charts->chartOf(userId);
    const bool isKnownToDiffer =
        request.slaveChartChecksum().isEmpty() || !charts->keptChecksumOf(userId).isEmpty();
    if (isKnownToDiffer)
        co_return UsersToRoomsChartResponse(request.requestId(), chart);

    const qint64 version = charts->versionOf(userId);
    auto calculation = onPool([chart] { return chart.checksum(); });
    const QByteArray checksum = co_await calculation;
    charts->keepChecksum(userId, version, checksum);
    const bool isCurrent = checksum == request.slaveChartChecksum();
    co_return UsersToRoomsChartResponse(request.requestId(), isCurrent ? UsersToRoomsChart() : chart);
}

// Only the requester's own rooms, each with all its members. Of what changes before the answer goes out, the
// order to synchronise tells him.
Reading<RoomsByRoomIdsResponse> roomsByRoomIds(RoomsByRoomIdsRequest request, RequestContext context)
{
    const UserToRoomRelationEngine* memberships = context.engine()->userToRoomRelationEngine();
    const FlatSet<qint64> roomIds =
        memberships->roomIdsByUserId(context.userId()).intersected(request.roomIds());

    AnswerBudget budget;
    RoomSet rooms;
    QList<UserToRoomRelation> allMembers;
    const RoomSet found = context.engine()->roomEngine()->roomsByRoomIds(roomIds);
    for (const Room& room : found) {
        const UserToRoomRelationSet members = memberships->userToRoomRelationsByRoomId(room.m_roomId);
        const qsizetype size = AnswerBudget::sizeOf(room) + AnswerBudget::sizeOfAll(members);
        // A room of over 20,000 members goes alone. Memberships are so alike that it fits once compressed.
        if (!budget.take(std::min(size, AnswerBudget::Total)))
            break;
        rooms.insert(room);
        allMembers.append(members.toList());
        co_await giveWay();
    }
    co_return RoomsByRoomIdsResponse(request.requestId(), rooms,
                                     UserToRoomRelationSet(std::move(allMembers)));
}

} // namespace

HandlerRows chartRows()
{
    return {
        on(gate::always, usersToRoomsChart),
        on(gate::always, roomsByRoomIds),
    };
}

} // namespace handlers
