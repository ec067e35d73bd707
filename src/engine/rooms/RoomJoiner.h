// Makes a user a member of many rooms, or many users members of a new one. A member may have made tens of
// thousands of rooms, and everybody may be in the one that he clones. So this goes in slices, and others are
// served in between.
#pragma once

#include "common/FlatSet.h"
#include "engine/OrderKeeper.h"
#include "model/rooms/Room.h"
#include "model/rooms/UserToRoomRelationSet.h"

class RoomJoiner final : public OrderKeeper
{
public:
    using OrderKeeper::OrderKeeper;

    // Each membership has its own event. Where he is a member already, he stays as he is. Only after a kill
    // or a failure of the database does he also come back to the rooms that he has left meanwhile.
    void join(qint64 userId, const FlatSet<qint64>& roomIds, const Report& report);

    // Each membership has its own event, and the room has one when all are there. The founder joins first. He
    // may be among the others, whose memberships may name another room. After a kill or a failure of the
    // database, whoever has left meanwhile comes back here too.
    void createRoom(const Room& room, const UserToRoomRelation& founder, const UserToRoomRelationSet& others,
                    const Report& report);

private:
    void takeUpWhatWasInterrupted() override;
    LongWork<> carryOut(Order order) override;
    LongWork<> joinRooms(qint64 userId, QList<qint64> roomIds);
    LongWork<> fillRoom(qint64 roomId, QList<qint64> userIdsAndIndexes, QByteArray propertiesBytes);
    static std::pair<QList<qint64>, QByteArray> fillingOf(qint64 roomId,
                                                          const QList<UserToRoomRelation>& members);
    void joinUnlessMember(const UserToRoomRelation& membership);
};
