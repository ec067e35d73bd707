#include "server/fan_out/DataSyncRequiredEventSender.h"

#include "client_server_protocol/messages/Connection.h"
#include "engine/DatabaseFailure.h"
#include "engine/Engine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "server/sessions/ConnectionSelector.h"

namespace {

constexpr int RetryMs = 1000;

void insertAll(QSet<qint64>* set, const FlatSet<qint64>& ids)
{
    for (const qint64 id : ids)
        set->insert(id);
}

} // namespace

DataSyncRequiredEventSender::DataSyncRequiredEventSender(const ServerDelays& delays, const Engine* engine,
                                                         const ConnectionSelector* select)
    : m_delays(delays),
      m_engine(engine),
      m_select(select)
{
    m_timer.setSingleShot(true);
    connect(&m_timer, &GreenTimer::timeout, this, &DataSyncRequiredEventSender::onService);
}

void DataSyncRequiredEventSender::sendToUsers(const FlatSet<qint64>& userIds)
{
    // The end of a room ends each membership, and each time names all its members. These lists are one and
    // the same in memory: to compare them by their elements would take too long already.
    if (!userIds.toList().isSharedWith(m_lastAddedUserIds.toList())) {
        insertAll(&m_pendingUserIds, userIds);
        m_lastAddedUserIds = userIds;
    }
    postpone();
}

void DataSyncRequiredEventSender::sendToRoom(qint64 roomId)
{
    m_pendingRoomIds.insert(roomId);
    postpone();
}

void DataSyncRequiredEventSender::sendToRoomsOf(qint64 userId)
{
    m_pendingMemberIds.insert(userId);
    postpone();
}

void DataSyncRequiredEventSender::postpone()
{
    if (!m_timer.isActive())
        m_endOfPostponing.setRemainingTime(m_delays.longestDataSyncMs);
    else if (m_endOfPostponing.hasExpired())
        return;
    m_timer.start(m_delays.dataSyncMs);
}

// While the database cannot be read the order waits. Nobody would repeat it.
void DataSyncRequiredEventSender::onService()
{
    m_timer.start(RetryMs);
    catchDatabaseFailure(m_engine, [this] {
        send();
        m_timer.stop();
    });
}

void DataSyncRequiredEventSender::send()
{
    for (const qint64 userId : std::as_const(m_pendingMemberIds))
        insertAll(&m_pendingRoomIds, m_engine->userToRoomRelationEngine()->roomIdsByUserId(userId));
    for (const qint64 roomId : std::as_const(m_pendingRoomIds))
        insertAll(&m_pendingUserIds, m_engine->userEngine()->userIdsByRoomId(roomId));

    const client_server_protocol::DataSyncRequiredEvent event(/*isNull=*/false);
    m_select->connectionsByUserIds(m_pendingUserIds.values()).sendToAll(event);

    m_pendingUserIds.clear();
    m_pendingRoomIds.clear();
    m_pendingMemberIds.clear();
    m_lastAddedUserIds.clear();
}
