#include "diagnostics/EventLoopFreezeLogger.h"

#include <QDateTime>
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
      m_lastTickInUtcMillis(QDateTime::currentMSecsSinceEpoch())
{
    auto* timer = new QTimer(this);
    timer->setTimerType(Qt::PreciseTimer);
    connect(timer, &QTimer::timeout, this, [this] { onService(QDateTime::currentMSecsSinceEpoch()); });
    timer->start(PeriodMs);
}

void EventLoopFreezeLogger::onService(qint64 nowInUtcMillis)
{
    const qint64 latenessMs =
        nowInUtcMillis - std::exchange(m_lastTickInUtcMillis, nowInUtcMillis) - PeriodMs;
    if (latenessMs > ToleratedLatenessMs)
        qWarning() << "Freeze for" << latenessMs << "millis in" << QThread::currentThread()->objectName();
}
