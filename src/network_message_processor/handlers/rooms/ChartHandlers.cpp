// A client brings its users, rooms and memberships into step. The chart tells it which there are and when
// they were last changed; then it fetches by id those that it lacks (users: UserLookupHandlers.cpp).
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/Rooms.h"
#include "engine/Engine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/rooms/UsersToRoomsCharts.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"

namespace handlers {
namespace {

void usersToRoomsChart(const UsersToRoomsChartRequest& request, const RequestContext& context,
                       Reply<UsersToRoomsChartResponse> reply)
{
    UsersToRoomsCharts* charts = context.engine()->usersToRoomsCharts();
    const qint64 userId = context.userId();
    if (charts->isKnownToBeCurrent(userId, request.slaveChartChecksum()))
        return reply.send(UsersToRoomsChartResponse(request.requestId(), UsersToRoomsChart()));

    const UsersToRoomsChart chart = charts->chartOf(userId);
    const bool isKnownToDiffer =
        request.slaveChartChecksum().isEmpty() || !charts->keptChecksumOf(userId).isEmpty();
    if (isKnownToDiffer)
        return reply.send(UsersToRoomsChartResponse(request.requestId(), chart));

    const auto answer = [request, chart, userId, version = charts->versionOf(userId),
                         engine = QPointer(context.engine())](const QByteArray& checksum) {
        if (engine)
            engine->usersToRoomsCharts()->keepChecksum(userId, version, checksum);
        const bool isCurrent = checksum == request.slaveChartChecksum();
        return UsersToRoomsChartResponse(request.requestId(), isCurrent ? UsersToRoomsChart() : chart);
    };
    reply.sendFromPool([chart] { return chart.checksum(); }, answer);
}

// Only the requester's own rooms, each with all its members.
RoomsByRoomIdsResponse roomsByRoomIds(const RoomsByRoomIdsRequest& request, const RequestContext& context)
{
    const UserToRoomRelationEngine* memberships = context.engine()->userToRoomRelationEngine();
    const FlatSet<qint64> roomIds =
        memberships->roomIdsByUserId(context.userId()).intersected(request.roomIds());

    AnswerBudget budget;
    RoomSet rooms;
    QList<UserToRoomRelation> allMembers;
    for (const Room& room : context.engine()->roomEngine()->roomsByRoomIds(roomIds)) {
        const UserToRoomRelationSet members = memberships->userToRoomRelationsByRoomId(room.m_roomId);
        const qsizetype size = AnswerBudget::sizeOf(room) + AnswerBudget::sizeOfAll(members);
        // A room of over 20,000 members goes alone. Memberships are so alike that it fits once compressed.
        if (!budget.take(std::min(size, AnswerBudget::Total)))
            break;
        rooms.insert(room);
        allMembers.append(members.toList());
    }
    return RoomsByRoomIdsResponse(request.requestId(), rooms, UserToRoomRelationSet(std::move(allMembers)));
}

} // namespace

HandlerRows chartRows()
{
    return {
        inLine(on(gate::always, usersToRoomsChart)),
        on(gate::always, roomsByRoomIds),
    };
}

} // namespace handlers
