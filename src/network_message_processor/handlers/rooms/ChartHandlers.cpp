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
#include "network_message_processor/handlers/Families.h"
#include "network_message_processor/handlers/WithinFrame.h"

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
    // Whoever has been told meanwhile to synchronise must not get the chart of before.
    const bool isCurrent = checksum == request.slaveChartChecksum() && charts->versionOf(userId) == version;
    co_return UsersToRoomsChartResponse(request.requestId(),
                                        isCurrent ? UsersToRoomsChart() : charts->chartOf(userId));
}

// Only the requester's own rooms, each with all its members. First it is found out how many fit, in slices,
// and then they are taken as they are at that moment.
LongWork<RoomsByRoomIdsResponse> roomsWithin(AnswerBudget* budget, RoomsByRoomIdsRequest request,
                                             RequestContext context)
{
    const RoomEngine* rooms = context.engine()->roomEngine();
    const UserToRoomRelationEngine* memberships = context.engine()->userToRoomRelationEngine();
    QList<qint64> ids;
    for (const qint64 id : memberships->roomIdsByUserId(context.userId()).intersected(request.roomIds())) {
        const qsizetype size = AnswerBudget::sizeOf(rooms->findRoomByRoomId(id))
                               + AnswerBudget::sizeOfAll(memberships->userToRoomRelationsByRoomId(id));
        // One that fits no answer goes alone. Its client is then told of the failure.
        if (!budget->take(std::min(size, budget->total())))
            break;
        ids.append(id);
        co_await giveWay();
    }
    const FlatSet<qint64> fittingIds =
        memberships->roomIdsByUserId(context.userId()).intersected(FlatSet<qint64>(ids));
    co_return RoomsByRoomIdsResponse(request.requestId(), rooms->roomsByRoomIds(fittingIds),
                                     memberships->userToRoomRelationsByRoomIds(fittingIds));
}

Reading<RoomsByRoomIdsResponse> roomsByRoomIds(RoomsByRoomIdsRequest request, RequestContext context)
{
    return withinFrame<RoomsByRoomIdsResponse>(
        context, [=](AnswerBudget* budget) { return roomsWithin(budget, request, context); });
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
