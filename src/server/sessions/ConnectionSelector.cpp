/*
 * Finds sessions in the pool and turns them into the connections to which an event is sent. The
 * lookups by room, admin role, mutual rooms and observers first gather user ids and then go
 * through connectionsByUserIds. Sessions without a connection drop out on the way, so a result may
 * be shorter than the list of sessions, or empty.
 */
#include "server/sessions/ConnectionSelector.h"

#include "engine/Engine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "network/TcpConnectionPool.h"
#include "server/sessions/UserSessionPool.h"

namespace {

TcpConnectionList connectionsOf(const QList<UserSession*>& sessions)
{
    TcpConnectionList connections;
    for (const UserSession* session : sessions) {
        // The list never holds a null pointer: a session without a connection, such as that of a
        // phone waiting for push notifications, is passed over.
        if (TcpConnection* connection = session->connection())
            connections.append(connection);
    }
    return connections;
}

} // namespace

TcpConnection* ConnectionSelector::findConnectionByUserSessionId(const QByteArray& userSessionId) const
{
    const UserSession* session = m_sessions->findUserSessionByUserSessionId(userSessionId);
    return session ? session->connection() : nullptr;
}

TcpConnectionList ConnectionSelector::connectionsByUserId(qint64 userId) const
{
    // Asked before the pool is searched, as the answer could only be empty.
    if (isNobodyConnected())
        return {};
    return connectionsOf(m_sessions->userSessionsByUserId(userId));
}

TcpConnectionList ConnectionSelector::connectionsByUserIds(const FlatSet<qint64>& userIds) const
{
    return connectionsOf(m_sessions->userSessionsByUserIds(userIds));
}

TcpConnectionList ConnectionSelector::connectionsByRoomId(qint64 roomId) const
{
    return connectionsByUserIds(m_sessions->memberIdsToAsk(roomId));
}

TcpConnectionList ConnectionSelector::connectionsByClientType(ClientType clientType) const
{
    return connectionsOf(m_sessions->userSessionsByClientType(clientType));
}

TcpConnectionList ConnectionSelector::connectionForEveryUserSession() const
{
    return connectionsOf(m_sessions->allUserSessions());
}

TcpConnectionList ConnectionSelector::connectionsOfAdmins() const
{
    return connectionsByUserIds(m_engine->userEngine()->allUsers().usersByAdminRole(true).userIds());
}

TcpConnectionList ConnectionSelector::connectionsByMutualRooms(qint64 userId) const
{
    return connectionsByUserIds(m_engine->userToRoomRelationEngine()->userIdsByMutualRooms(userId));
}

TcpConnectionList ConnectionSelector::connectionsOfObservingUsers(qint64 userId) const
{
    // This has to come before the engine is asked for the observers. A test within
    // connectionsByUserIds would be too late, since its argument would have been worked out by
    // then.
    if (isNobodyConnected())
        return {};
    return connectionsByUserIds(m_engine->userEngine()->usersToNotifyAboutUserEvent(userId));
}

qsizetype ConnectionSelector::listenerCount(qint64 roomId) const
{
    // Counts connections and not people. A user with one session that has two web sockets and no
    // connection, and another that has a connection, adds 2 + 1 = 3. A session with neither adds
    // 0.
    qsizetype count = 0;
    for (const UserSession* session : m_sessions->userSessionsByUserIds(m_sessions->memberIdsToAsk(roomId)))
        count += session->webSocketCount() + (session->connection() ? 1 : 0);
    return count;
}

// Asked to save time at the start, when all saved sessions come back before there is a connection. Each is
// announced to its user and his observers, and to look for these would take the square of their number.
bool ConnectionSelector::isNobodyConnected() const
{
    return m_connections->connectionCount() == 0;
}
