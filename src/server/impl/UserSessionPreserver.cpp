/*
 * Keeps web sessions, and mobile ones with a device token, in snapshots, so that they outlive a
 * restart of the server. Signals of the session pool write or delete single snapshots at once, and
 * a timer saves the whole set at intervals. At the start, the stored snapshots are taken out and
 * turned into sessions again, which are stored anew through the same signal as other new sessions.
 */
#include "server/impl/UserSessionPreserver.h"

#include "engine/users/UserSessionSnapshotEngine.h"
#include "server/TarnelServer.h"
#include "server/UserSessionPool.h"
#include "server/UserSessionUtil.h"
#include "server/impl/DatabaseFailure.h"

#include <QDateTime>
#include <QTimer>

namespace {

bool isSessionPreservable(const UserSession* session)
{
    // An ending session is left out, or the next periodic save would bring back the snapshot that
    // forgetUserSession() has deleted.
    return !session->isEnding()
           && (session->clientType() == ClientType::Web || session->isMobileWithDeviceToken());
}

UserSessionSnapshot toUserSessionSnapshot(UserSession* session)
{
    UserSessionSnapshotProperties properties = session->properties();
    // The session hands out this token apart from its properties, so it is copied in for the
    // snapshot.
    properties.m_voIpDeviceToken = session->voIpDeviceToken();
    return UserSessionSnapshot::of(session->userSessionId(), session->userId(), properties,
                                   session->expirer()->lastAccessedByClientUtcMillis());
}

} // namespace

UserSessionPreserver::UserSessionPreserver(TarnelServer* server)
    : QObject(server),
      m_server(server),
      m_snapshots(server->engine()->userSessionSnapshotEngine())
{
    const UserSessionPool* sessions = server->userSessionPool();
    connect(sessions, &UserSessionPool::userSessionCreated, this,
            &UserSessionPreserver::preserveUserSessionIfPreservable);
    connect(sessions, &UserSessionPool::userSessionPropertiesChanged, this,
            &UserSessionPreserver::preserveUserSessionIfPreservable);
    connect(sessions, &UserSessionPool::userSessionIsAboutToBeDestroyed, this,
            &UserSessionPreserver::onUserSessionIsAboutToBeDestroyed);

    // At once, with the change of the account that dooms the session: a restart must not reprieve it.
    connect(sessions, &UserSessionPool::userSessionEndScheduled, this,
            &UserSessionPreserver::forgetUserSession);

    // The periodic save also brings the time of last access up to date, which decides after a
    // restart whether a snapshot has expired.
    connect(&m_saveTimer, &GreenTimer::timeout, this, &UserSessionPreserver::preserveAllPreservableSessions);
    m_saveTimer.start(server->config().m_delays.sessionSaveMs);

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

// If this fails, the next periodic save makes up for it.
void UserSessionPreserver::onUserSessionIsAboutToBeDestroyed(UserSession* session)
{
    // A session whose end was scheduled has been forgotten once already; others are forgotten here
    // for the first time.
    catchDatabaseFailure(m_server->engine(), [&] { forgetUserSession(session); });
}

void UserSessionPreserver::preserveAllPreservableSessions()
{
    QList<UserSessionSnapshot> snapshots;
    for (UserSession* session : m_server->userSessionPool()->allUserSessions()) {
        if (isSessionPreservable(session))
            snapshots.append(toUserSessionSnapshot(session));
    }
    // Hands over the whole set, even an empty one, and not just the changes since the last save.
    m_snapshots->syncUserSessionSnapshots(snapshots);
}

// Each session is saved again as it is created, in the transaction that has taken it out.
void UserSessionPreserver::restoreUserSessionsFromSnapshots()
{
    UserSessionPool* sessions = m_server->userSessionPool();
    int count = 0;
    for (const UserSessionSnapshot& snapshot : m_snapshots->takeAllUserSessionSnapshots()) {
        // A snapshot passed over here has been taken out already and is not saved again. Its id
        // may be in use, as this runs from the event loop, after the constructor.
        if (isUserSessionSnapshotExpired(snapshot)
            || sessions->findUserSessionByUserSessionId(snapshot.m_userSessionId))
            continue;
        sessions->createUserSession(snapshot.m_userId, snapshot.m_userSessionId, snapshot.m_properties);
        ++count;
    }
    if (count > 0)
        qDebug() << count << "UserSession-s restored from UserSessionSnapshot-s.";
}

bool UserSessionPreserver::isUserSessionSnapshotExpired(const UserSessionSnapshot& snapshot) const
{
    const qint64 timeoutMs = UserSessionUtil::userSessionExpireTimeoutInMillis(
        snapshot.m_properties.m_clientType, m_server->config());
    // A missing timeout counts as an error and not as a session without end: it is logged, and the
    // snapshot is dropped.
    if (timeoutMs == UserSessionUtil::NeverExpires) {
        qCritical() << "Timeout is not defined, consider the UserSessionSnapshot expired";
        return true;
    }
    // With a timeout of 60000 and a present time of 1000000, a last access at 939999 has expired,
    // and one at 940000 has not.
    return snapshot.m_lastAccessedByClientUtcMillis < QDateTime::currentMSecsSinceEpoch() - timeoutMs;
}
