// Tells all sessions of a user when one of them begins, gains or loses its connection, or ends. Each event
// leaves one pass of the event loop later, and so describes the state after the change.
#pragma once

#include <QObject>

class ConnectionSelector;
class TcpConnectionPool;
class UserSessionPool;
class UserSession;

class UserSessionInfoWatcher : public QObject
{
public:
    UserSessionInfoWatcher(const UserSessionPool* sessions, const TcpConnectionPool* connections,
                           const ConnectionSelector* select, QObject* parent);

private:
    template<class Event>
    void sendInfoLater(const QByteArray& userSessionId);
    void sendDeletedEventLater(const UserSession* session);

    const UserSessionPool* const m_sessions;
    const ConnectionSelector* const m_select;
};
