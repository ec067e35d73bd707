#include "server/sessions/UserSessionPool.h"

#include "engine/Engine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "network/TcpConnectionPool.h"

#include <QScopeGuard>
#include <QSet>

UserSessionPool::UserSessionPool(const TarnelServerConfig* config, const Engine* engine,
                                 const TcpConnectionPool* connections)
    : m_needs{config, engine, connections, this}
{
    connect(connections, &TcpConnectionPool::connectionIsAboutToBeDestroyed, this,
            &UserSessionPool::onConnectionIsAboutToBeDestroyed);
    connect(connections, &TcpConnectionPool::userSessionIdSet, this, [this](TcpConnection* connection) {
        if (const UserSession* session = findUserSessionByUserSessionId(connection->userSessionId()))
            connection->setAccount(m_needs.m_engine->longWork()->accountOf(session->userId()));
    });
}

UserSessionPool::~UserSessionPool()
{
    blockSignals(true);
    qDeleteAll(allUserSessions());
}

UserSession* UserSessionPool::createUserSession(qint64 userId, const QByteArray& userSessionId,
                                                const UserSessionSnapshotProperties& properties)
{
    Q_ASSERT(!userSessionId.isEmpty() && !findUserSessionByUserSessionId(userSessionId));
    auto* session = new UserSession(userId, userSessionId, properties, m_needs);
    m_sessionByUserSessionId.insert(userSessionId, session);
    m_sessionByUserSessionIdHash.insert(session->userSessionIdHash(), session);
    m_sessionsByUserId[userId].prepend(session);

    auto unlessSaved = qScopeGuard([session] { delete session; });
    emit userSessionCreated(session);
    unlessSaved.dismiss();
    return session;
}

void UserSessionPool::limitUnusedSessions(qint64 userId, ClientType clientType)
{
    QList<UserSession*> unused = userSessionsByUserId(userId);
    unused.removeIf([&](const UserSession* session) {
        return session->clientType() != clientType || session->isEnding() || session->isInUse();
    });
    if (unused.size() <= MaxUnusedSessions)
        return;

    const auto lastAccess = [](UserSession* session) { return session->expirer()->lastAccessMs(); };
    std::ranges::reverse(unused); // of equals, the oldest
    std::ranges::min(unused, {}, lastAccess)->end();
}

void UserSessionPool::removeUserSession(UserSession* session)
{
    emit userSessionIsAboutToBeDestroyed(session);

    m_sessionByUserSessionId.remove(session->userSessionId());
    m_sessionByUserSessionIdHash.remove(session->userSessionIdHash());
    const auto ofUser = m_sessionsByUserId.find(session->userId());
    ofUser->removeOne(session);
    if (ofUser->isEmpty())
        m_sessionsByUserId.erase(ofUser);
}

UserSession* UserSessionPool::findUserSessionByUserSessionId(const QByteArray& userSessionId) const
{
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
    const auto isAmongThem = [&](qint64 userId) { return userIds.contains(userId); };
    QList<UserSession*> sessions;
    for (const qint64 userId : areMostAbsent(userIds.size()) ? presentUserIds(isAmongThem) : userIds)
        sessions += userSessionsByUserId(userId);
    return sessions;
}

QList<UserSession*> UserSessionPool::userSessionsByRoomIds(const FlatSet<qint64>& roomIds) const
{
    QList<UserSession*> sessions;
    QSet<qint64> listedUserIds;
    for (const qint64 roomId : roomIds) {
        for (const qint64 userId : memberIdsToAsk(roomId)) {
            if (!m_sessionsByUserId.contains(userId) || listedUserIds.contains(userId))
                continue;
            listedUserIds.insert(userId);
            sessions += userSessionsByUserId(userId);
        }
    }
    return sessions;
}

FlatSet<qint64> UserSessionPool::memberIdsToAsk(qint64 roomId) const
{
    const UserToRoomRelationSet members =
        m_needs.m_engine->userToRoomRelationEngine()->userToRoomRelationsByRoomId(roomId);
    if (!areMostAbsent(members.size()))
        return members.userIds();
    return presentUserIds([&](qint64 userId) { return members.contains({userId, roomId}); });
}

bool UserSessionPool::areMostAbsent(qsizetype userCount) const
{
    return userCount > 4 * m_sessionsByUserId.size();
}

FlatSet<qint64> UserSessionPool::presentUserIds(const std::function<bool(qint64 userId)>& isWanted) const
{
    QList<qint64> userIds;
    for (auto present = m_sessionsByUserId.keyBegin(); present != m_sessionsByUserId.keyEnd(); ++present) {
        if (isWanted(*present))
            userIds.append(*present);
    }
    return userIds;
}

void UserSessionPool::onConnectionIsAboutToBeDestroyed(TcpConnection* connection)
{
    const QByteArray& userSessionId = connection->userSessionId();
    UserSession* session = findUserSessionByUserSessionId(userSessionId);
    if (!session || m_needs.m_connections->connectionsByUserSessionId(userSessionId).size() != 1)
        return;
    emit lastConnectionForUserSessionIsAboutToBeDestroyed(session);
    session->onLastTcpConnectionForThisSessionIsAboutToBeDestroyed();
}
