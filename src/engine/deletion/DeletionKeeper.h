// Deletions that may take long: a room, a discussion, a history, a user. They go in slices, so that others
// are served in between. Each is an order that is kept until it has been carried out.
//
// Several orders may concern the same thing: each looks after every slice at what is left, and ends when
// nothing is.
#pragma once

#include "common/TimeRange.h"
#include "engine/OrderKeeper.h"

#include <QSet>

class DeletionKeeper final : public OrderKeeper
{
public:
    struct Delays
    {
        int m_userDeletionMs; // from the status DeletionInProgress to the deletion
        int m_retryMs;        // after a failure of the database
    };

    DeletionKeeper(const EngineContext& context, const Delays& delays);

    void deleteRoom(qint64 roomId, const Report& report);
    // With its replies, to any depth.
    void deleteTextMessage(qint64 textMessageId, const Report& report);

    // The top-level messages created in the span, with their replies of whatever time. It begins a moment
    // later, and spares what is written from now on, however late it ends.
    void clearHistory(qint64 roomId, const TimeRange& span);

    // Unless another status is stored when the delay is over. With what he has written and his private rooms:
    // what others have replied to him elsewhere stays.
    void deleteUserLater(qint64 userId);
    // From then on he cannot be reprieved.
    bool isUserBeingDeleted(qint64 userId) const { return m_userIdsBeingDeleted.contains(userId); }

private:
    qint64 lastTextMessageIdInRoom(qint64 roomId) const;
    void beginUserDeletion(qint64 userId);

    void takeUpWhatWasInterrupted() override;
    LongWork<> carryOut(Order order) override;
    LongWork<> deleteRoomInSlices(qint64 roomId);
    LongWork<> deleteTextMessageInSlices(qint64 textMessageId);
    LongWork<> clearHistoryInSlices(qint64 roomId, TimeRange span, qint64 lastId);
    LongWork<> deleteUserInSlices(qint64 userId);
    LongWork<> deleteTextMessagesOfUser(qint64 userId);

    enum class Replies { Go, Stay };
    LongWork<> deleteTextMessages(qint64 roomId, QList<qint64> textMessageIds, Replies replies);

    const int m_userDeletionMs;
    QSet<qint64> m_userIdsBeingDeleted;
    const std::shared_ptr<QSet<qint64>> m_roomIdsBeingCleared = std::make_shared<QSet<qint64>>();
};
