// When users may no longer change their passwords, none of them stays forced to.
#pragma once

#include <QObject>

class Engine;
class ServerPropertyChangedEngineEvent;

class CanUsersChangePasswordChangeWatcher : public QObject
{
public:
    CanUsersChangePasswordChangeWatcher(const Engine* engine, QObject* parent);

private:
    void handle(const ServerPropertyChangedEngineEvent& event);

    const Engine* const m_engine;
};
