// Ends a server in the cloud that nobody uses: quits the event loop when no client of the binary protocol has
// been connected for a time. Web clients do not count.
#pragma once

#include "common/GreenTimer.h"

class TcpConnectionPool;

class TarnelServerIdleDetector : public QObject
{
public:
    TarnelServerIdleDetector(int idleTimeoutInSeconds, const TcpConnectionPool* connections,
                             QObject* parent = nullptr);

private:
    void checkConnections();
    void onIdleTimeout();

    const TcpConnectionPool* const m_connections;
    GreenTimer m_timer;
};
