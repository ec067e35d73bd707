// Makes a user a member of many rooms, or many users members of one. A member may have made tens of thousands
// of rooms, and everybody may be in the one that he clones. So this goes in slices, and others are served in
// between.
#pragma once

#include "common/FlatSet.h"
#include "engine/OrderKeeper.h"
#include "model/rooms/UserToRoomRelation.h"

class RoomJoiner final : public OrderKeeper
{
public:
    using OrderKeeper::OrderKeeper;

    // Each membership has its own event. Where he is a member already, he stays as he is. Only after a kill
    // or a failure of the database does he also come back to the rooms that he has left meanwhile.
    void join(qint64 userId, const FlatSet<qint64>& roomIds, const Report& report);

    // With the properties that they have in the first room. The same holds for whoever leaves the second.
    void copyMembers(qint64 fromRoomId, qint64 toRoomId, const Report& report);

private:
    void takeUpWhatWasInterrupted() override;
    LongWork<> carryOut(Order order) override;
    LongWork<> joinRooms(qint64 userId, QList<qint64> roomIds);
    LongWork<> copyMembersInSlices(qint64 fromRoomId, qint64 toRoomId);
    void joinUnlessMember(const UserToRoomRelation& membership);
};
