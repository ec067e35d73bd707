// Ends a web or mobile session that its client has not used for the configured time, connected or not.
//
// Other sessions end with their last connection instead. One that never gets a connection, since its client
// left during the login or was logged in already, is ended from here after a minute.
#pragma once

#include "common/GreenTimer.h"

#include <QElapsedTimer>

class UserSession;
struct TarnelServerConfig;

class UserSessionExpirer
{
public:
    UserSessionExpirer(UserSession* session, const TarnelServerConfig& config);

    // The time counts anew.
    void onUserSessionAccessedByClient();

    // By a clock that nobody sets.
    qint64 lastAccessMs() const { return m_sinceLastAccess.msecsSinceReference(); }

    // By the system's clock as it is set now, with which it is compared after a restart.
    qint64 lastAccessedByClientUtcMillis();

private:
    void onExpireTimeout();

    UserSession* const m_session;
    QElapsedTimer m_sinceLastAccess;
    qint64 m_lastAccessedByClientUtcMillis;
    bool m_hasTimeout = false;
    GreenTimer m_timer;
};
