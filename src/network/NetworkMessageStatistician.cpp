#include "network/NetworkMessageStatistician.h"

#include <QDebug>
#include <QTimer>

using client_server_protocol::NetworkMessageType;

namespace {

constexpr int DumpIntervalMs = 60'000;
constexpr qint64 MaxUnremarkableMs = 50;
constexpr qint64 NanosecondsPerMs = 1'000'000;

} // namespace

NetworkMessageStatistician::NetworkMessageStatistician(QObject* parent) : QObject(parent)
{
    setObjectName("NetworkMessageStatistician");
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &NetworkMessageStatistician::dump);
    timer->start(DumpIntervalMs);
}

void NetworkMessageStatistician::onProcessingFinished(NetworkMessageType type)
{
    record(type, m_sinceStart.isValid() ? m_sinceStart.nsecsElapsed() : 0);
}

void NetworkMessageStatistician::record(NetworkMessageType type, qint64 nanoseconds)
{
    if (const qint64 milliseconds = nanoseconds / NanosecondsPerMs; milliseconds > MaxUnremarkableMs)
        qWarning() << milliseconds << "milliseconds by processing:" << type.name();
    m_callStats.onCallFinished(type.value(), nanoseconds);
}

void NetworkMessageStatistician::dump()
{
    QStringList entries;
    for (const CallCounter& counter : m_callStats.callCountersSortedBySummaryElapsed()) {
        entries.append(QString("%1:%2:%3")
                           .arg(NetworkMessageType::fromInt(counter.id()).name())
                           .arg(counter.callCount())
                           .arg(counter.summaryMillisecsElapsed()));
    }
    qDebug() << QString(objectName() + '[' + entries.join(", ") + ']');
    m_callStats.clear();
}
