#include "server/sessions/UserSessionPreserver.h"

#include "engine/DatabaseFailure.h"
#include "engine/Engine.h"
#include "engine/users/UserSessionSnapshotEngine.h"
#include "server/TarnelServerConfig.h"
#include "server/sessions/UserSessionPool.h"
#include "server/sessions/UserSessionUtil.h"

#include <QDateTime>
#include <QScopeGuard>
#include <QTimer>

namespace {

bool isSessionPreservable(const UserSession* session)
{
    return !session->isEnding()
           && (session->clientType() == ClientType::Web || session->isMobileWithDeviceToken());
}

UserSessionSnapshot toUserSessionSnapshot(UserSession* session)
{
    UserSessionSnapshotProperties properties = session->properties();
    properties.m_voIpDeviceToken = session->voIpDeviceToken();
    return UserSessionSnapshot::of(session->userSessionId(), session->userId(), properties,
                                   session->expirer()->lastAccessedByClientUtcMillis());
}

} // namespace

UserSessionPreserver::UserSessionPreserver(const TarnelServerConfig* config, const Engine* engine,
                                           UserSessionPool* sessions, QObject* parent)
    : QObject(parent),
      m_config(config),
      m_engine(engine),
      m_sessions(sessions),
      m_snapshots(engine->userSessionSnapshotEngine())
{
    connect(sessions, &UserSessionPool::userSessionCreated, this,
            &UserSessionPreserver::preserveUserSessionIfPreservable);
    connect(sessions, &UserSessionPool::userSessionPropertiesChanged, this,
            &UserSessionPreserver::preserveUserSessionIfPreservable);

    // At once, with the logout or the change of the account that dooms the session: a restart must not
    // reprieve it. If that write fails, the next periodic save makes up for it.
    connect(sessions, &UserSessionPool::userSessionEndScheduled, this,
            &UserSessionPreserver::forgetUserSession);

    connect(&m_saveTimer, &GreenTimer::timeout, this, &UserSessionPreserver::onService);
    m_saveTimer.start(config->m_delays.sessionSaveMs);

    // Not at once: at the first pass of the event loop all are connected who want to hear of a new session.
    QTimer::singleShot(0, this, &UserSessionPreserver::onService);
}

void UserSessionPreserver::preserveUserSessionIfPreservable(UserSession* session)
{
    if (!m_isRestoring && isSessionPreservable(session))
        m_snapshots->setUserSessionSnapshot(toUserSessionSnapshot(session));
}

void UserSessionPreserver::forgetUserSession(const UserSession* session)
{
    // Not asked whether it is preservable: a phone may have been, until it gave up its token.
    if (session->clientType() == ClientType::Web || session->clientType().isMobile())
        m_snapshots->deleteUserSessionSnapshotByUserSessionId(session->userSessionId());
}

// Saving all deletes what has no session, so it waits until everything saved has been restored.
void UserSessionPreserver::onService()
{
    catchDatabaseFailure(m_engine, [this] {
        if (m_areAllRestored)
            return m_snapshots->syncUserSessionSnapshots(allPreservableSessions());
        restoreUserSessionsFromSnapshots();
        m_areAllRestored = true;
        m_snapshots->replaceAllUserSessionSnapshots(allPreservableSessions());
    });
}

// Only reads: nobody is logged out because the disk is full when the server starts.
void UserSessionPreserver::restoreUserSessionsFromSnapshots()
{
    m_isRestoring = true;
    const auto endOfRestoring = qScopeGuard([this] { m_isRestoring = false; });

    int count = 0;
    for (const UserSessionSnapshot& snapshot : m_snapshots->allUserSessionSnapshots()) {
        if (isUserSessionSnapshotExpired(snapshot)
            || m_sessions->findUserSessionByUserSessionId(snapshot.m_userSessionId))
            continue;
        m_sessions->createUserSession(snapshot.m_userId, snapshot.m_userSessionId, snapshot.m_properties);
        ++count;
    }
    if (count > 0)
        qDebug() << count << "UserSession-s restored from UserSessionSnapshot-s.";
}

QList<UserSessionSnapshot> UserSessionPreserver::allPreservableSessions() const
{
    QList<UserSessionSnapshot> snapshots;
    for (UserSession* session : m_sessions->allUserSessions()) {
        if (isSessionPreservable(session))
            snapshots.append(toUserSessionSnapshot(session));
    }
    return snapshots;
}

bool UserSessionPreserver::isUserSessionSnapshotExpired(const UserSessionSnapshot& snapshot) const
{
    const qint64 timeoutMs =
        UserSessionUtil::userSessionExpireTimeoutInMillis(snapshot.m_properties.m_clientType, *m_config);
    if (timeoutMs == UserSessionUtil::NeverExpires) {
        qCritical() << "Timeout is not defined, consider the UserSessionSnapshot expired";
        return true;
    }
    return snapshot.m_lastAccessedByClientUtcMillis < QDateTime::currentMSecsSinceEpoch() - timeoutMs;
}
