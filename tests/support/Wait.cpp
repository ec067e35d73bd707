/*
 * Waits by running events in the calling thread, so that objects living there keep working
 * meanwhile.
 */
#include "support/Wait.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QTimer>

namespace {

void runEvents(QEventLoop::ProcessEventsFlags flags)
{
    QCoreApplication::processEvents(flags);
    // Outside a running event loop processEvents() leaves deferred deletions undone.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

} // namespace

int patienceMs()
{
    static const int ms = qEnvironmentVariableIntValue("TARNEL_TEST_PATIENCE_MS");
    // An unset or unreadable variable gives 0 and so the default.
    return ms > 0 ? ms : 120'000;
}

bool waitUntil(const std::function<bool()>& condition, int timeoutMs)
{
    // Another thread or process may make the condition true without sending an event.
    QTimer wakeUp;
    // Wakes the loop every 5 ms to look at the condition again.
    wakeUp.start(5);

    const QDeadlineTimer deadline(timeoutMs);
    while (!condition()) {
        if (deadline.hasExpired())
            return false;
        runEvents(QEventLoop::WaitForMoreEvents);
    }
    return true;
}

void runPendingEvents()
{
    runEvents(QEventLoop::AllEvents);
}
