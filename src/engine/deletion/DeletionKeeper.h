// Deletions that may take long: a room, a discussion, a history, a user. They go in slices, so that others
// are served in between. Each is an order that stays in the database until it has been carried out: a kill, a
// full disk or any other failure only delays it.
//
// Several orders may concern the same thing: each looks after every slice at what is left, and ends when
// nothing is.
#pragma once

#include "common/TimeRange.h"
#include "engine/SubEngine.h"
#include "model/settings/LocalDataItem.h"
#include "tasks/LongWork.h"

#include <QSet>

class DeletionKeeper : public SubEngine
{
public:
    struct Delays
    {
        int m_userDeletionMs; // from the status DeletionInProgress to the deletion
        int m_retryMs;        // after a failure of the database
    };

    DeletionKeeper(const EngineContext& context, const Delays& delays);

    // Called when all is gone, or after a failure as soon as it is certain that it will go. It is dropped
    // uncalled if nothing has gone and nothing will.
    using Report = std::function<void()>;

    void deleteRoom(qint64 roomId, const Report& report);
    // With its replies, to any depth.
    void deleteTextMessage(qint64 textMessageId, const Report& report);

    // The top-level messages created in the span, with their replies of whatever time. It begins a moment
    // later, and spares what is written from now on, however late it ends.
    void clearHistory(qint64 roomId, const TimeRange& span);

    // Unless another status is stored when the delay is over.
    void deleteUserLater(qint64 userId);
    // From then on he cannot be reprieved.
    bool isUserBeingDeleted(qint64 userId) const { return m_userIdsBeingDeleted.contains(userId); }

private:
    struct Order
    {
        LocalDataItemDataType m_type;
        QList<qint64> m_values;
        qint64 m_itemId = 0; // none for a user, whose order is his status
    };

    Order store(LocalDataItemDataType type, const QList<qint64>& values);
    bool isStored(const Order& order) const;
    qint64 lastTextMessageIdInRoom(qint64 roomId) const;
    QList<Order> interruptedOrders() const;
    void beginUserDeletion(qint64 userId);

    LongWork<> takeUpWhatWasInterrupted();
    LongWork<> carryOutUntilDone(Order order, int delayMs, Report report);
    LongWork<> carryOut(Order order);
    LongWork<> deleteRoomInSlices(qint64 roomId);
    LongWork<> deleteTextMessageInSlices(qint64 textMessageId);
    LongWork<> clearHistoryInSlices(qint64 roomId, TimeRange span, qint64 lastId);
    LongWork<> deleteUserInSlices(qint64 userId);
    LongWork<> deleteThreadsOfUser(qint64 userId);
    LongWork<> deleteThreads(qint64 roomId, QList<qint64> textMessageIds);

    const Delays m_delays;
    QSet<qint64> m_userIdsBeingDeleted;
};
