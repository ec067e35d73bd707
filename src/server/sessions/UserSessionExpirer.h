// Ends a web or mobile session that its client has not used for the configured time, connected or not.
//
// Other sessions end with their last connection instead. One that never gets a connection, since its client
// left during the login or was logged in already, is ended from here after a minute.
#pragma once

#include "common/GreenTimer.h"

class UserSession;
struct TarnelServerConfig;

class UserSessionExpirer
{
public:
    UserSessionExpirer(UserSession* session, const TarnelServerConfig& config);

    // The time counts anew.
    void onUserSessionAccessedByClient();

    qint64 lastAccessedByClientUtcMillis() const { return m_lastAccessedByClientUtcMillis; }

private:
    void onExpireTimeout();

    UserSession* const m_session;
    qint64 m_lastAccessedByClientUtcMillis;
    bool m_hasTimeout = false;
    GreenTimer m_timer;
};
