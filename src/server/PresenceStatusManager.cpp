#include "server/PresenceStatusManager.h"

#include "client_server_protocol/messages/Presence.h"
#include "network/TcpConnectionPool.h"
#include "server/ConnectionSelector.h"
#include "server/IntercomSummaryManager.h"
#include "server/TarnelServer.h"
#include "server/UserSessionPool.h"

#include <QTimer>

namespace {

// A browser has no lasting connection and reports no idleness.
bool isAttended(const UserSession* session)
{
    return session->clientType() == ClientType::Web || (!session->isIdleState() && session->connection());
}

} // namespace

PresenceStatusManager::PresenceStatusManager(TarnelServer* server) : QObject(server), m_server(server)
{
    for (const auto signal :
         {&UserSessionPool::userSessionCreated, &UserSessionPool::userSessionIsAboutToBeDestroyed,
          &UserSessionPool::lastConnectionForUserSessionIsAboutToBeDestroyed,
          &UserSessionPool::userSessionIdleStateChanged,
          &UserSessionPool::userSessionUserIntercomSummaryChanged}) {
        connect(server->userSessionPool(), signal, this, &PresenceStatusManager::scheduleRefresh);
    }
    connect(server->tcpConnectionPool(), &TcpConnectionPool::userSessionIdSet, this,
            &PresenceStatusManager::onUserSessionIdSet);
}

void PresenceStatusManager::setUserDefinedPresenceStatus(qint64 userId, PresenceStatus status)
{
    m_chosenStatusByUserId.insert(userId, status);
    scheduleRefreshByUserId(userId);
}

PresenceStatus PresenceStatusManager::finalPresenceStatusByUserId(qint64 userId) const
{
    // What is calculated here is not kept: the ids are a client's, and a refresh that is due would find no
    // change to announce.
    const auto announced = m_finalStatusByUserId.constFind(userId);
    return announced != m_finalStatusByUserId.cend() ? *announced : calculateFinalPresenceStatus(userId);
}

void PresenceStatusManager::onUserSessionIdSet(TcpConnection* connection)
{
    const QByteArray& userSessionId = connection->userSessionId();
    UserSession* session = m_server->userSessionPool()->findUserSessionByUserSessionId(userSessionId);
    if (!session) {
        qCritical() << "UserSession not found by userSessionId"
                    << client_server_protocol::NetworkMessage::userSessionIdHash(userSessionId).toHex();
        return;
    }
    scheduleRefresh(session);
}

void PresenceStatusManager::scheduleRefresh(UserSession* session)
{
    scheduleRefreshByUserId(session->userId());
}

// Not at once: a session or connection that is about to go would still count.
void PresenceStatusManager::scheduleRefreshByUserId(qint64 userId)
{
    if (m_userIdsToRefresh.contains(userId))
        return;
    m_userIdsToRefresh.insert(userId);
    QTimer::singleShot(0, this, [this, userId] { refreshFinalPresenceStatus(userId); });
}

void PresenceStatusManager::refreshFinalPresenceStatus(qint64 userId)
{
    m_userIdsToRefresh.remove(userId);
    const PresenceStatus status = calculateFinalPresenceStatus(userId);
    if (status == m_finalStatusByUserId.value(userId, PresenceStatus::Offline))
        return;

    m_finalStatusByUserId.insert(userId, status);
    const client_server_protocol::PresenceStatusChangedEvent event(PresenceStatuses{{userId, status}});
    ConnectionSelector(m_server).connectionsOfObservingUsers(userId).sendToAll(event);
}

PresenceStatus PresenceStatusManager::calculateFinalPresenceStatus(qint64 userId) const
{
    const QList<UserSession*> sessions = m_server->userSessionPool()->userSessionsByUserId(userId);
    if (sessions.isEmpty())
        return PresenceStatus::Offline;

    const PresenceStatus chosen = m_chosenStatusByUserId.value(userId, PresenceStatus::Available);
    if (chosen != PresenceStatus::Available)
        return chosen;

    if (std::none_of(sessions.begin(), sessions.end(), isAttended))
        return PresenceStatus::Away;

    const UserIntercomSummary intercom =
        m_server->intercomSummaryManager()->userIntercomSummaryByUserId(userId);
    if (!intercom.m_roomIdsToReceiveAudioFrom.isEmpty() || !intercom.m_roomIdsToStreamAudioTo.isEmpty())
        return PresenceStatus::BusyMeeting;

    return PresenceStatus::Available;
}
