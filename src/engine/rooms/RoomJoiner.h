// Makes a user a member of many rooms. A member may have made tens of thousands of them, so they are joined
// in slices, and others are served in between.
#pragma once

#include "common/FlatSet.h"
#include "engine/OrderKeeper.h"

class RoomJoiner final : public OrderKeeper
{
public:
    using OrderKeeper::OrderKeeper;

    // Each membership has its own event. Where he is a member already, he stays as he is. Only after a kill
    // or a failure of the database does he also come back to the rooms that he has left meanwhile.
    void join(qint64 userId, const FlatSet<qint64>& roomIds, const Report& report);

private:
    void takeUpWhatWasInterrupted() override;
    LongWork<> carryOut(Order order) override;
    void joinUnlessMember(qint64 userId, qint64 roomId);
};
