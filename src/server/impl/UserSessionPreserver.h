// Lets browsers and phones stay logged in over a restart. Their sessions are saved when they begin or change,
// and once a minute for the time of the last access; those that have not expired come back at the start, each
// with its full timeout.
#pragma once

#include "common/GreenTimer.h"

class TarnelServer;
class UserSession;
class UserSessionSnapshotEngine;
struct UserSessionSnapshot;

class UserSessionPreserver : public QObject
{
public:
    explicit UserSessionPreserver(TarnelServer* server);

private:
    void preserveUserSessionIfPreservable(UserSession* session);
    void forgetUserSession(const UserSession* session);
    void onUserSessionIsAboutToBeDestroyed(UserSession* session);
    void preserveAllPreservableSessions();
    void restoreUserSessionsFromSnapshots();
    bool isUserSessionSnapshotExpired(const UserSessionSnapshot& snapshot) const;

    TarnelServer* const m_server;
    UserSessionSnapshotEngine* const m_snapshots;
    GreenTimer m_saveTimer;
};
