// Turns a session's intercom off in the rooms where its user has lost the right to it, through a change of
// his membership, his role, the room or the basic room permissions.
#pragma once

#include <QObject>

class EngineEvent;
class Engine;
class UserSessionPool;
class UserSession;

class UsersIntercomPermissionsChangeWatcher : public QObject
{
public:
    UsersIntercomPermissionsChangeWatcher(const Engine* engine, const UserSessionPool* sessions,
                                          QObject* parent);

private:
    void onWritesLost();
    void onEngineEvent(const EngineEvent& event);
    void removeNonGrantedIntercomSummaries(const QList<UserSession*>& sessions);

    const Engine* const m_engine;
    const UserSessionPool* const m_sessions;
};
