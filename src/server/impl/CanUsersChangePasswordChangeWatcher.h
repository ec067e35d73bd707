// When users may no longer change their passwords, none of them stays forced to.
#pragma once

#include <QObject>

class Engine;
class ServerPropertyChangedEngineEvent;
class TarnelServer;

class CanUsersChangePasswordChangeWatcher : public QObject
{
public:
    explicit CanUsersChangePasswordChangeWatcher(TarnelServer* server);

private:
    void handle(const ServerPropertyChangedEngineEvent& event);

    Engine* const m_engine;
};
