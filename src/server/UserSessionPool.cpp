/*
 * Keeps the user sessions and finds them by id, by the hash of the id, by user, by room or by
 * client type. Three indexes point to the same session objects, and createUserSession and
 * removeUserSession change them together. Signals tell others of a new session, of one about to
 * go, and of the loss of its last connection.
 */
#include "server/UserSessionPool.h"

#include "engine/Engine.h"
#include "engine/users/UserEngine.h"
#include "network/TcpConnectionPool.h"
#include "server/TarnelServer.h"

#include <QSet>

UserSessionPool::UserSessionPool(TarnelServer* server) : m_server(server)
{
    connect(server->tcpConnectionPool(), &TcpConnectionPool::connectionIsAboutToBeDestroyed, this,
            &UserSessionPool::onConnectionIsAboutToBeDestroyed);
}

UserSessionPool::~UserSessionPool()
{
    // Nobody is to hear from a pool that is going. The sessions are deleted here, while the
    // indexes still exist.
    blockSignals(true);
    qDeleteAll(allUserSessions());
}

UserSession* UserSessionPool::createUserSession(qint64 userId, const QByteArray& userSessionId,
                                                const UserSessionSnapshotProperties& properties)
{
    // A second session with the same id would replace the first in the index by id, while the list
    // of the user would still hold both.
    Q_ASSERT(!userSessionId.isEmpty() && !findUserSessionByUserSessionId(userSessionId));
    auto* session = new UserSession(userId, userSessionId, properties, m_server, this);
    m_sessionByUserSessionId.insert(userSessionId, session);
    m_sessionByUserSessionIdHash.insert(session->userSessionIdHash(), session);
    // The newest session of a user comes first.
    m_sessionsByUserId[userId].prepend(session);
    // Only now, so that receivers find the session in all three indexes.
    emit userSessionCreated(session);
    return session;
}

// Takes the session out of the indexes but does not delete it. It has to be in the pool, as the
// list of its user is used without a check.
void UserSessionPool::removeUserSession(UserSession* session)
{
    // Sent first, so that receivers can still look the session up.
    emit userSessionIsAboutToBeDestroyed(session);

    m_sessionByUserSessionId.remove(session->userSessionId());
    m_sessionByUserSessionIdHash.remove(session->userSessionIdHash());
    const auto ofUser = m_sessionsByUserId.find(session->userId());
    ofUser->removeOne(session);
    // No empty list stays behind: userSessionsByRoomIds takes an entry for a user as a sign that
    // he has sessions.
    if (ofUser->isEmpty())
        m_sessionsByUserId.erase(ofUser);
}

UserSession* UserSessionPool::findUserSessionByUserSessionId(const QByteArray& userSessionId) const
{
    // Null if there is no such session.
    return m_sessionByUserSessionId.value(userSessionId);
}

UserSession* UserSessionPool::findUserSessionByUserSessionIdHash(const QByteArray& userSessionIdHash) const
{
    return m_sessionByUserSessionIdHash.value(userSessionIdHash);
}

QList<UserSession*> UserSessionPool::userSessionsByClientType(ClientType clientType) const
{
    QList<UserSession*> sessions = allUserSessions();
    sessions.removeIf([&](const UserSession* session) { return session->clientType() != clientType; });
    return sessions;
}

QList<UserSession*> UserSessionPool::userSessionsByUserIds(const FlatSet<qint64>& userIds) const
{
    QList<UserSession*> sessions;
    for (const qint64 userId : userIds)
        sessions += userSessionsByUserId(userId);
    return sessions;
}

QList<UserSession*> UserSessionPool::userSessionsByRoomIds(const FlatSet<qint64>& roomIds) const
{
    QList<UserSession*> sessions;
    QSet<qint64> listedUserIds;
    for (const qint64 roomId : roomIds) {
        for (const qint64 userId : m_server->engine()->userEngine()->userIdsByRoomId(roomId)) {
            // A user in several of the rooms is listed once: if user 5 is in rooms 1 and 2, room 2
            // adds nothing for him. Users without a session are passed over.
            if (!m_sessionsByUserId.contains(userId) || listedUserIds.contains(userId))
                continue;
            listedUserIds.insert(userId);
            sessions += userSessionsByUserId(userId);
        }
    }
    return sessions;
}

void UserSessionPool::onConnectionIsAboutToBeDestroyed(TcpConnection* connection)
{
    const QByteArray& userSessionId = connection->userSessionId();
    UserSession* session = findUserSessionByUserSessionId(userSessionId);
    // The connection that is going still counts here, so 1 means that it is the last. With 2,
    // another one keeps the session in use. A connection without a session ends here too.
    if (!session || m_server->tcpConnectionPool()->connectionsByUserSessionId(userSessionId).size() != 1)
        return;
    emit lastConnectionForUserSessionIsAboutToBeDestroyed(session);
    session->onLastTcpConnectionForThisSessionIsAboutToBeDestroyed();
}
