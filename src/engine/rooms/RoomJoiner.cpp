#include "engine/rooms/RoomJoiner.h"

#include "engine/Engine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"

namespace {

using Type = LocalDataItemDataType;

// These take a few milliseconds, and need no order that outlives a kill.
constexpr qsizetype MaxRoomsAtOnce = 200;

} // namespace

void RoomJoiner::join(qint64 userId, const FlatSet<qint64>& roomIds, const Report& report)
{
    if (roomIds.size() > MaxRoomsAtOnce) {
        const Order order = store(Type::RoomsToJoin, QList{userId} + roomIds.toList());
        return keep(order, /*delayMs=*/0, report);
    }
    for (const qint64 roomId : roomIds)
        joinUnlessMember(UserToRoomRelation::of(userId, roomId, UserToRoomRelationProperties()));
    report();
}

void RoomJoiner::copyMembers(qint64 fromRoomId, qint64 toRoomId, const Report& report)
{
    keep(store(Type::MembersToCopy, {fromRoomId, toRoomId}), /*delayMs=*/0, report);
}

void RoomJoiner::takeUpWhatWasInterrupted()
{
    for (const Type type : {Type::RoomsToJoin, Type::MembersToCopy}) {
        for (const Order& order : interruptedOrders(type))
            keep(order, /*delayMs=*/0, [] {});
    }
}

LongWork<> RoomJoiner::carryOut(Order order)
{
    const qint64 firstId = order.m_values.takeFirst();
    if (order.m_type == Type::RoomsToJoin)
        return joinRooms(firstId, order.m_values);
    return copyMembersInSlices(firstId, order.m_values.value(0));
}

LongWork<> RoomJoiner::joinRooms(qint64 userId, QList<qint64> roomIds)
{
    for (const qint64 roomId : std::as_const(roomIds)) {
        if (m_engine->userEngine()->findUserByUserId(userId).isNull())
            co_return;
        joinUnlessMember(UserToRoomRelation::of(userId, roomId, UserToRoomRelationProperties()));
        co_await giveWay();
    }
}

LongWork<> RoomJoiner::copyMembersInSlices(qint64 fromRoomId, qint64 toRoomId)
{
    const UserToRoomRelationSet members =
        m_engine->userToRoomRelationEngine()->userToRoomRelationsByRoomId(fromRoomId);
    for (UserToRoomRelation member : members) {
        member.m_roomId = toRoomId;
        joinUnlessMember(member);
        co_await giveWay();
    }
}

// The user or the room may have gone meanwhile.
void RoomJoiner::joinUnlessMember(const UserToRoomRelation& membership)
{
    const qint64 userId = membership.m_userId;
    const qint64 roomId = membership.m_roomId;
    const RoomEngine* rooms = m_engine->roomEngine();
    if (!rooms->isUserInRoom(userId, roomId) && !rooms->findRoomByRoomId(roomId).isNull()
        && !m_engine->userEngine()->findUserByUserId(userId).isNull())
        std::ignore = m_engine->userToRoomRelationEngine()->createUserToRoomRelation(membership);
}
