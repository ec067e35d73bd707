#include "server/sessions/UserSessionPreserver.h"

#include "engine/Engine.h"
#include "engine/users/UserSessionSnapshotEngine.h"
#include "server/TarnelServerConfig.h"
#include "server/sessions/UserSessionPool.h"
#include "server/sessions/UserSessionUtil.h"

#include <QDateTime>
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

    connect(&m_saveTimer, &GreenTimer::timeout, this, &UserSessionPreserver::preserveAllPreservableSessions);
    m_saveTimer.start(config->m_delays.sessionSaveMs);

    // Only then is everybody connected who wants to hear of a new session.
    QTimer::singleShot(0, this, &UserSessionPreserver::restoreUserSessionsFromSnapshots);
}

void UserSessionPreserver::preserveUserSessionIfPreservable(UserSession* session)
{
    if (isSessionPreservable(session))
        m_snapshots->setUserSessionSnapshot(toUserSessionSnapshot(session));
}

void UserSessionPreserver::forgetUserSession(const UserSession* session)
{
    // Not asked whether it is preservable: a phone may have been, until it gave up its token.
    if (session->clientType() == ClientType::Web || session->clientType().isMobile())
        m_snapshots->deleteUserSessionSnapshotByUserSessionId(session->userSessionId());
}

void UserSessionPreserver::preserveAllPreservableSessions()
{
    QList<UserSessionSnapshot> snapshots;
    for (UserSession* session : m_sessions->allUserSessions()) {
        if (isSessionPreservable(session))
            snapshots.append(toUserSessionSnapshot(session));
    }
    m_snapshots->syncUserSessionSnapshots(snapshots);
}

// Each session is saved again as it is created, in the transaction that has taken it out.
void UserSessionPreserver::restoreUserSessionsFromSnapshots()
{
    int count = 0;
    for (const UserSessionSnapshot& snapshot : m_snapshots->takeAllUserSessionSnapshots()) {
        if (isUserSessionSnapshotExpired(snapshot)
            || m_sessions->findUserSessionByUserSessionId(snapshot.m_userSessionId))
            continue;
        m_sessions->createUserSession(snapshot.m_userId, snapshot.m_userSessionId, snapshot.m_properties);
        ++count;
    }
    if (count > 0)
        qDebug() << count << "UserSession-s restored from UserSessionSnapshot-s.";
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
