// A client that takes no part in what goes on, and pings all the while: how long does the server stop for
// him?
//
//     Bystander bystander(server.port());
//     crowd.run(...);
//     bystander.reportLongestPing("ping while everybody asks for his chart");
#pragma once

#include "app/Crowd.h"

#include <atomic>
#include <future>

class Bystander
{
public:
    // He is connected when this returns.
    explicit Bystander(quint16 port);
    ~Bystander() { m_isStopping = true; }

    // Ends the pinging. The baseline is the longest wait that nobody minds, which is also the goal.
    void reportLongestPing(const QString& title);

private:
    double pingUntilStopped();

    Crowd m_client;
    std::atomic<bool> m_isStopping = false;
    std::future<double> m_longestSeconds;
};
