// Lets browsers and phones stay logged in over a restart. Their sessions are saved when they begin or change,
// and once a minute for the time of the last access; those that have not expired come back at the start, each
// with its full timeout.
#pragma once

#include "common/GreenTimer.h"
#include "model/sessions/UserSessionSnapshot.h"

class Engine;
class UserSessionPool;
class UserSession;
class UserSessionSnapshotEngine;
struct TarnelServerConfig;

class UserSessionPreserver : public QObject
{
public:
    UserSessionPreserver(const TarnelServerConfig* config, const Engine* engine, UserSessionPool* sessions,
                         QObject* parent);

private:
    void preserveUserSessionIfPreservable(UserSession* session);
    void forgetUserSession(const UserSession* session);
    void onService();
    void restoreUserSessionsFromSnapshots();
    QList<UserSessionSnapshot> allPreservableSessions() const;
    bool isUserSessionSnapshotExpired(const UserSessionSnapshot& snapshot) const;

    const TarnelServerConfig* const m_config;
    const Engine* const m_engine;
    UserSessionPool* const m_sessions;
    UserSessionSnapshotEngine* const m_snapshots;
    GreenTimer m_saveTimer;
    bool m_isRestoring = false;
    bool m_areAllRestored = false;
};
