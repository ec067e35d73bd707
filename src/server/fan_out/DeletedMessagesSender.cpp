/*
 * Gathers the ids of deleted messages into series and sends them after the commit. A call of send
 * joins the last series if that is for the same room and nothing has been queued since; otherwise
 * it queues a new one.
 */
#include "server/fan_out/DeletedMessagesSender.h"

#include "client_server_protocol/messages/TextMessages.h"
#include "server/sessions/ConnectionSelector.h"

DeletedMessagesSender::DeletedMessagesSender(CommitQueue* commitQueue, const ConnectionSelector* select)
    : m_commitQueue(commitQueue),
      m_select(select)
{
}

void DeletedMessagesSender::send(qint64 roomId, qint64 textMessageId)
{
    const std::shared_ptr<Series> last = m_lastSeries.lock();
    // An entry queued in between ends the series, so that later deletions do not overtake it.
    if (last && last->m_roomId == roomId && last->m_endOfQueue == m_commitQueue->mark())
        return last->m_textMessageIds.append(textMessageId);

    const TcpConnectionList receivers = m_select->connectionsByRoomId(roomId).allByClientProtocolVersionRange(
        0, std::numeric_limits<qint16>::max());
    // Guarded pointers, as a connection may go before the commit; sendEvents skips those.
    const auto series = std::make_shared<Series>(
        Series{roomId, QList<QPointer<TcpConnection>>(receivers.begin(), receivers.end()), {textMessageId}});
    m_commitQueue->afterCommit(this, [this, series] { sendEvents(*series); });
    // Taken after queuing, so that the mark includes the entry of the series itself.
    series->m_endOfQueue = m_commitQueue->mark();
    m_lastSeries = series;
}

void DeletedMessagesSender::sendEvents(const Series& series)
{
    TcpConnectionList receivers;
    for (TcpConnection* connection : series.m_receivers) {
        if (connection)
            receivers.append(connection);
    }
    for (const qint64 id : series.m_textMessageIds)
        receivers.sendToEach(client_server_protocol::TextMessageDeletedEvent(id));
}
