// Turns "who should hear of it" into connections: for each session the one that was bound last, if it has
// any. Users come in the order of their ids, and of one user the newest session first. No permission is
// checked.
//
//     select->connectionsByRoomId(roomId).sendToAll(NudgeEvent(roomId, senderUserId));
#pragma once

#include "common/FlatSet.h"
#include "model/sessions/ClientType.h"
#include "network/TcpConnectionList.h"

class Engine;
class TcpConnectionPool;
class UserSessionPool;

class ConnectionSelector
{
public:
    ConnectionSelector(const Engine* engine, const UserSessionPool* sessions,
                       const TcpConnectionPool* connections)
        : m_engine(engine),
          m_sessions(sessions),
          m_connections(connections)
    {
    }

    // Nullptr if the session is unknown or has no connection.
    TcpConnection* findConnectionByUserSessionId(const QByteArray& userSessionId) const;

    TcpConnectionList connectionsByUserId(qint64 userId) const;
    TcpConnectionList connectionsByUserIds(const FlatSet<qint64>& userIds) const;
    TcpConnectionList connectionsByRoomId(qint64 roomId) const;
    TcpConnectionList connectionsByClientType(ClientType clientType) const;
    TcpConnectionList connectionForEveryUserSession() const;
    TcpConnectionList connectionsOfAdmins() const;

    // The members of the user's rooms. He is among them, unless he has no room.
    TcpConnectionList connectionsByMutualRooms(qint64 userId) const;

    // Those, and the administrators.
    TcpConnectionList connectionsOfObservingUsers(qint64 userId) const;

    // All connections that hear of the room's messages, those of browsers among them.
    qsizetype listenerCount(qint64 roomId) const;

private:
    bool isNobodyConnected() const;

    const Engine* const m_engine;
    const UserSessionPool* const m_sessions;
    const TcpConnectionPool* const m_connections;
};
