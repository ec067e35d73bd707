#include "engine/rooms/RoomJoiner.h"

#include "engine/ChangeCounter.h"
#include "engine/Engine.h"
#include "engine/EngineEvents.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "serialization/ArgReader.h"
#include "storage/RoomDao.h"
#include "storage/Storage.h"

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

// The order names the members, as the room that they come from may be gone before all have joined.
void RoomJoiner::createRoom(const Room& room, const UserToRoomRelation& founder,
                            const UserToRoomRelationSet& others, const Report& report)
{
    const auto [values, details] = fillingOf(room.m_roomId, QList{founder} + others.toList());
    // Written first: should the room fail to follow, it does nothing.
    const Order order = store(Type::RoomToFill, values, details);
    m_storage->roomDao()->insertOrReplaceRoom(room);
    m_changes->roomChanged(room.m_roomId);
    keep(order, /*delayMs=*/0, report);
}

// Most agree in the properties of their memberships, which take more bytes than all else: an order has each
// only once.
std::pair<QList<qint64>, QByteArray> RoomJoiner::fillingOf(qint64 roomId,
                                                           const QList<UserToRoomRelation>& members)
{
    QList<qint64> values{roomId};
    ArgList properties;
    QHash<QByteArray, qint64> indexByProperties;
    for (const UserToRoomRelation& member : members) {
        const QByteArray bytes = member.m_properties.toByteArray();
        auto index = indexByProperties.constFind(bytes);
        if (index == indexByProperties.constEnd()) {
            index = indexByProperties.insert(bytes, indexByProperties.size());
            properties.appendByteArray(bytes);
        }
        values << member.m_userId << *index;
    }
    return {values, properties.data()};
}

void RoomJoiner::takeUpWhatWasInterrupted()
{
    for (const Type type : {Type::RoomsToJoin, Type::MembersToCopy, Type::RoomToFill}) {
        for (const Order& order : interruptedOrders(type))
            keep(order, /*delayMs=*/0, [] {});
    }
}

LongWork<> RoomJoiner::carryOut(Order order)
{
    // Earlier versions named the two rooms only.
    if (order.m_type == Type::MembersToCopy && order.m_details.isEmpty() && order.m_values.size() == 2) {
        const UserToRoomRelationSet members =
            m_engine->userToRoomRelationEngine()->userToRoomRelationsByRoomId(order.m_values.first());
        std::tie(order.m_values, order.m_details) = fillingOf(order.m_values.last(), members.toList());
    }
    const qint64 firstId = order.m_values.takeFirst();
    if (order.m_type == Type::RoomsToJoin)
        return joinRooms(firstId, order.m_values);
    return fillRoom(firstId, order.m_values, order.m_details);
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

LongWork<> RoomJoiner::fillRoom(qint64 roomId, QList<qint64> userIdsAndIndexes, QByteArray propertiesBytes)
{
    QList<UserToRoomRelationProperties> properties;
    for (ArgReader args(propertiesBytes); args.hasNext();)
        properties.append(UserToRoomRelationProperties::fromByteArray(args.nextByteArrayView()));

    for (qsizetype i = 0; i + 1 < userIdsAndIndexes.size(); i += 2) {
        joinUnlessMember(UserToRoomRelation::of(userIdsAndIndexes.at(i), roomId,
                                                properties.value(userIdsAndIndexes.at(i + 1))));
        co_await giveWay();
    }
    if (!m_engine->roomEngine()->findRoomByRoomId(roomId).isNull())
        announce(RoomCreatedEngineEvent(roomId));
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
