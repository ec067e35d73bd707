#include "common/GreenTimer.h"

#include "common/impl/GreenTimerContext.h"

#include <QThread>

GreenTimer::GreenTimer(QObject* parent) : QObject(parent) {}

GreenTimer::~GreenTimer()
{
    stop();
}

void GreenTimer::start()
{
    Q_ASSERT(QThread::currentThread() == thread());
    GreenTimerContext::scheduleKick(this, m_intervalMs);
}

void GreenTimer::start(qint64 intervalMs)
{
    setInterval(intervalMs);
    start();
}

void GreenTimer::stop()
{
    GreenTimerContext::cancelKick(this);
}

bool GreenTimer::isActive() const
{
    return GreenTimerContext::remainingTime(this).has_value();
}

qint64 GreenTimer::remainingTime() const
{
    return GreenTimerContext::remainingTime(this).value_or(-1);
}

void GreenTimer::onKickByMasterTimer()
{
    // Before the signal, so that a receiver's stop or start has the last word.
    if (!m_isSingleShot)
        start();
    emit timeout();
}
