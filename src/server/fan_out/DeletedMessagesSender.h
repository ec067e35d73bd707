// Tells a room of its deleted messages, one event for each. A discussion may go with a hundred thousand
// replies: for deletions that follow each other the receivers are found once, and only the ids wait for the
// commit.
#pragma once

#include "common/CommitQueue.h"

#include <memory>

class ConnectionSelector;
class TcpConnection;

class DeletedMessagesSender : public QObject
{
public:
    DeletedMessagesSender(CommitQueue* commitQueue, const ConnectionSelector* select);

    void send(qint64 roomId, qint64 textMessageId);

private:
    struct Series
    {
        qint64 m_roomId = 0;
        QList<QPointer<TcpConnection>> m_receivers;
        QList<qint64> m_textMessageIds;
        CommitQueue::Mark m_endOfQueue = 0; // it may grow while nothing stands behind it
    };

    void sendEvents(const Series& series);

    CommitQueue* const m_commitQueue;
    const ConnectionSelector* const m_select;
    std::weak_ptr<Series> m_lastSeries; // the commit queue owns it
};
