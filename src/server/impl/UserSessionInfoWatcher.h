// Tells all sessions of a user when one of them begins, gains or loses its connection, or ends. Each event
// leaves one pass of the event loop later, and so describes the state after the change.
#pragma once

#include <QObject>

class TarnelServer;
class UserSession;

class UserSessionInfoWatcher : public QObject
{
public:
    explicit UserSessionInfoWatcher(TarnelServer* server);

private:
    template<class Event>
    void sendInfoLater(const QByteArray& userSessionId);
    void sendDeletedEventLater(const UserSession* session);

    TarnelServer* const m_server;
};
