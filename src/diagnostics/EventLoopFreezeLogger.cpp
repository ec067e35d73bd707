/*
 * Detects a blocked event loop by how late a repeating timer fires in it. The warning therefore
 * comes once the loop runs again, not during the freeze.
 */
#include "diagnostics/EventLoopFreezeLogger.h"

#include <QDeadlineTimer>
#include <QDebug>
#include <QThread>
#include <QTimer>

#include <utility>

namespace {

constexpr int PeriodMs = 100;
constexpr int ToleratedLatenessMs = 100;

} // namespace

EventLoopFreezeLogger::EventLoopFreezeLogger(QObject* parent)
    : QObject(parent),
      m_lastTickMs(QDeadlineTimer::current().deadline())
{
    auto* timer = new QTimer(this);
    // A coarse timer may be off by five percent, which would blur the measured lateness.
    timer->setTimerType(Qt::PreciseTimer);
    connect(timer, &QTimer::timeout, this, [this] { onService(QDeadlineTimer::current().deadline()); });
    timer->start(PeriodMs);
}

void EventLoopFreezeLogger::onService(qint64 nowMs)
{
    // For ticks at 1000 and 1350 this gives 350 - 100 = 250 ms, which is reported; a lateness of
    // exactly 100 is still tolerated.
    const qint64 latenessMs = nowMs - std::exchange(m_lastTickMs, nowMs) - PeriodMs;
    if (latenessMs > ToleratedLatenessMs)
        qWarning() << "Freeze for" << latenessMs << "millis in" << QThread::currentThread()->objectName();
}
