// Turns a session's intercom off in the rooms where its user has lost the right to it, through a change of
// his membership or of the basic room permissions.
#pragma once

#include <QObject>

class EngineEvent;
class TarnelServer;
class UserSession;

class UsersIntercomPermissionsChangeWatcher : public QObject
{
public:
    explicit UsersIntercomPermissionsChangeWatcher(TarnelServer* server);

private:
    void onEngineEvent(const EngineEvent& event);
    void removeNonGrantedIntercomSummaries(const QList<UserSession*>& sessions);

    TarnelServer* const m_server;
};
