#include "engine/rooms/RoomJoiner.h"

#include "engine/Engine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"

namespace {

// These take a few milliseconds, and need no order that outlives a kill.
constexpr qsizetype MaxRoomsAtOnce = 200;

} // namespace

void RoomJoiner::join(qint64 userId, const FlatSet<qint64>& roomIds, const Report& report)
{
    if (roomIds.size() > MaxRoomsAtOnce) {
        const Order order = store(LocalDataItemDataType::RoomsToJoin, QList{userId} + roomIds.toList());
        return keep(order, /*delayMs=*/0, report);
    }
    for (const qint64 roomId : roomIds)
        joinUnlessMember(userId, roomId);
    report();
}

void RoomJoiner::takeUpWhatWasInterrupted()
{
    for (const Order& order : interruptedOrders(LocalDataItemDataType::RoomsToJoin))
        keep(order, /*delayMs=*/0, [] {});
}

LongWork<> RoomJoiner::carryOut(Order order)
{
    const qint64 userId = order.m_values.takeFirst();
    for (const qint64 roomId : std::as_const(order.m_values)) {
        if (m_engine->userEngine()->findUserByUserId(userId).isNull())
            co_return;
        joinUnlessMember(userId, roomId);
        co_await giveWay();
    }
}

// The room may have gone meanwhile.
void RoomJoiner::joinUnlessMember(qint64 userId, qint64 roomId)
{
    const RoomEngine* rooms = m_engine->roomEngine();
    if (!rooms->isUserInRoom(userId, roomId) && !rooms->findRoomByRoomId(roomId).isNull()) {
        std::ignore = m_engine->userToRoomRelationEngine()->createUserToRoomRelation(
            UserToRoomRelation::of(userId, roomId, UserToRoomRelationProperties()));
    }
}
