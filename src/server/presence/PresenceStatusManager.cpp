/*
 * Derives one status per user and announces it when it differs from the last one announced.
 * Changes of sessions, a newly bound connection and a newly chosen status all end in
 * scheduleRefreshByUserId, which starts a timer that recalculates at the next pass of the event
 * loop. A user's id stays in m_userIdsToRefresh from then until a refresh has succeeded, so that
 * further triggers fall together with the one that is waiting.
 */
#include "server/presence/PresenceStatusManager.h"

#include "client_server_protocol/messages/Presence.h"
#include "engine/DatabaseFailure.h"
#include "network/TcpConnectionPool.h"
#include "server/sessions/ConnectionSelector.h"
#include "server/sessions/UserSessionPool.h"

#include <QTimer>

namespace {

constexpr int RetryMs = 1000;

// A browser has no lasting connection and reports no idleness.
bool isAttended(const UserSession* session)
{
    return session->clientType() == ClientType::Web || (!session->isIdleState() && session->connection());
}

bool isListeningOrTalking(const UserSession* session)
{
    const UserIntercomSummary& intercom = session->userIntercomSummary();
    // Camera rooms do not count: who only watches or streams video is not busy by this test.
    return !intercom.m_roomIdsToReceiveAudioFrom.isEmpty() || !intercom.m_roomIdsToStreamAudioTo.isEmpty();
}

} // namespace

PresenceStatusManager::PresenceStatusManager(const Engine* engine, const UserSessionPool* sessions,
                                             const TcpConnectionPool* connections,
                                             const ConnectionSelector* select, QObject* parent)
    : QObject(parent),
      m_engine(engine),
      m_sessions(sessions),
      m_select(select)
{
    for (const auto signal :
         {&UserSessionPool::userSessionCreated, &UserSessionPool::userSessionIsAboutToBeDestroyed,
          &UserSessionPool::lastConnectionForUserSessionIsAboutToBeDestroyed,
          &UserSessionPool::userSessionIdleStateChanged,
          &UserSessionPool::userSessionUserIntercomSummaryChanged}) {
        connect(sessions, signal, this, &PresenceStatusManager::scheduleRefresh);
    }
    // Connected apart from the others because this signal brings a connection, from which the
    // session must first be found.
    connect(connections, &TcpConnectionPool::userSessionIdSet, this,
            &PresenceStatusManager::onUserSessionIdSet);
}

void PresenceStatusManager::setUserDefinedPresenceStatus(qint64 userId, PresenceStatus status)
{
    // The choice is kept by user and not by session, so it outlasts the end of his sessions.
    // Choosing the same status again does no harm, as the refresh then finds no change.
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
    UserSession* session = m_sessions->findUserSessionByUserSessionId(userSessionId);
    if (!session) {
        // The hash is logged and not the id, because the id is all that a client has to show to be
        // bound to the session.
        qCritical() << "UserSession not found by userSessionId"
                    << client_server_protocol::NetworkMessage::userSessionIdHash(userSessionId).toHex();
        return;
    }
    scheduleRefresh(session);
}

void PresenceStatusManager::scheduleRefresh(UserSession* session)
{
    // Only the user id goes on to the timer: the session may be gone when it fires.
    scheduleRefreshByUserId(session->userId());
}

// Not at once: a session or connection that is about to go would still count.
void PresenceStatusManager::scheduleRefreshByUserId(qint64 userId)
{
    // The refresh that is waiting reads the state when it runs, so it covers this change too.
    if (m_userIdsToRefresh.contains(userId))
        return;
    m_userIdsToRefresh.insert(userId);
    refreshLater(userId, /*delayMs=*/0);
}

void PresenceStatusManager::refreshLater(qint64 userId, int delayMs)
{
    QTimer::singleShot(delayMs, this, [this, userId] {
        catchDatabaseFailure(m_engine, [this, userId] {
            // The id is removed only after the refresh has come through. If that throws, the id
            // stays, which is the sign below to try again, and until then no trigger starts a
            // second timer for this user.
            refreshFinalPresenceStatus(userId);
            m_userIdsToRefresh.remove(userId);
        });
        // His observers cannot be looked up for now, and would go on seeing the old status.
        if (m_userIdsToRefresh.contains(userId))
            refreshLater(userId, RetryMs);
    });
}

void PresenceStatusManager::refreshFinalPresenceStatus(qint64 userId)
{
    // A user without an entry counts as announced Offline. His first session therefore brings an
    // announcement, while a user who has no session and never had one brings none.
    const PresenceStatus status = calculateFinalPresenceStatus(userId);
    if (status == m_finalStatusByUserId.value(userId, PresenceStatus::Offline))
        return;

    // This lookup may throw and so comes before the new status is noted. The other way round, the
    // next try would find no difference and the observers would never be told.
    const TcpConnectionList observers = m_select->connectionsOfObservingUsers(userId);
    m_finalStatusByUserId.insert(userId, status);
    observers.sendToAll(
        client_server_protocol::PresenceStatusChangedEvent(PresenceStatuses{{userId, status}}));
}

// The order of the tests is the order of precedence. Without a session even a chosen status gives
// Offline, and any choice but Available beats what the sessions show. Away beats BusyMeeting: a
// user whose only session is idle while it listens is Away. The last two tests may be met by
// different sessions, so an idle session that listens and a browser session together give
// BusyMeeting.
PresenceStatus PresenceStatusManager::calculateFinalPresenceStatus(qint64 userId) const
{
    const QList<UserSession*> sessions = m_sessions->userSessionsByUserId(userId);
    if (sessions.isEmpty())
        return PresenceStatus::Offline;

    const PresenceStatus chosen = m_chosenStatusByUserId.value(userId, PresenceStatus::Available);
    if (chosen != PresenceStatus::Available)
        return chosen;

    if (std::none_of(sessions.begin(), sessions.end(), isAttended))
        return PresenceStatus::Away;

    if (std::any_of(sessions.begin(), sessions.end(), isListeningOrTalking))
        return PresenceStatus::BusyMeeting;

    return PresenceStatus::Available;
}
