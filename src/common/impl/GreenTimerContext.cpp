#include "common/impl/GreenTimerContext.h"

#include "common/GreenTimer.h"

#include <QDeadlineTimer>
#include <QPointer>
#include <QScopeGuard>
#include <QThreadStorage>

namespace {

constexpr int tickMs = 50;

// Of a clock that nobody sets.
qint64 currentTimeMs()
{
    return QDeadlineTimer::current().deadline();
}

// Never destroyed: other threads may still use their timers while the process exits.
QThreadStorage<GreenTimerContext*>& contexts()
{
    static auto* const storage = new QThreadStorage<GreenTimerContext*>;
    return *storage;
}

} // namespace

GreenTimerContext::GreenTimerContext()
{
    m_masterTimer.setInterval(tickMs);
    m_masterTimer.callOnTimeout([this] { onService(); });
}

void GreenTimerContext::scheduleKick(GreenTimer* timer, qint64 intervalMs)
{
    if (!contexts().hasLocalData())
        contexts().setLocalData(new GreenTimerContext);

    // Half a tick early, so that the nearest tick fires the timer and not the next one.
    const qint64 startTime = currentTimeMs() - tickMs / 2;
    const qint64 longestIntervalMs = std::numeric_limits<qint64>::max() - qMax<qint64>(startTime, 0);
    GreenTimerContext* const context = contexts().localData();
    context->m_timers.reinsert(startTime + qMin(intervalMs, longestIntervalMs), timer);
    if (!context->m_masterTimer.isActive())
        context->m_masterTimer.start();
}

void GreenTimerContext::cancelKick(const GreenTimer* timer)
{
    if (contexts().hasLocalData())
        contexts().localData()->m_timers.remove(timer);
}

std::optional<qint64> GreenTimerContext::remainingTime(const GreenTimer* timer)
{
    if (!contexts().hasLocalData())
        return std::nullopt;
    const std::optional<qint64> dueTime = contexts().localData()->m_timers.findKey(timer);
    return dueTime ? std::optional(*dueTime - currentTimeMs()) : std::nullopt;
}

void GreenTimerContext::onService()
{
    // A thread without timers sleeps until the next one is started.
    if (m_timers.isEmpty())
        return m_masterTimer.stop();

    const QList<GreenTimer*> taken = m_timers.takeByKeyLessThan(currentTimeMs());

    // The receiver of one timeout may delete other timers.
    QList<QPointer<GreenTimer>> dueTimers(taken.begin(), taken.end());

    // Or it may throw. Those that are left then fire at the next tick, in their order.
    const auto keepTheRest = qScopeGuard([&] {
        qint64 longAgo = 0;
        for (const QPointer<GreenTimer>& timer : std::as_const(dueTimers)) {
            if (timer && !m_timers.findKey(timer))
                m_timers.reinsert(++longAgo, timer);
        }
    });
    while (!dueTimers.isEmpty()) {
        if (const QPointer<GreenTimer> timer = dueTimers.takeFirst())
            timer->onKickByMasterTimer();
    }
}
