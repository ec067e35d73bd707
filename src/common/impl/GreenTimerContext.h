// Drives the green timers of one thread from one real timer. A thread gets its context with the first timer
// that it starts, and loses it when it ends.
#pragma once

#include "common/impl/GreenTimerMap.h"

#include <QTimer>

class GreenTimerContext
{
public:
    // These work on the context of the calling thread. Only the first creates one: timers are still being
    // destroyed when their thread's context and event loop are gone.
    static void scheduleKick(GreenTimer* timer, qint64 intervalMs);
    static void cancelKick(const GreenTimer* timer);
    static std::optional<qint64> remainingTime(const GreenTimer* timer);

private:
    GreenTimerContext();
    void onService();

    QTimer m_masterTimer;
    GreenTimerMap m_timers;
};
