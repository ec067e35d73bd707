// How the machine and this process are doing: disk, memory and processor. The figures that take time to get
// are sampled in the background, so asking costs next to nothing.
#pragma once

#include "diagnostics/CpuUseInfoMonitor.h"
#include "diagnostics/DiskUseInfoMonitor.h"
#include "model/health/TarnelServerHealth.h"

#include <QElapsedTimer>

class TarnelServerHealthProbe : public QObject
{
public:
    TarnelServerHealthProbe(const QString& databasePath, const QString& attachmentsDir,
                            QObject* parent = nullptr);

    qint64 uptimeMs() const { return m_sinceStart.elapsed(); }

    // The same sample for a second.
    const TarnelServerHealth& tarnelServerHealth();

private:
    TarnelServerHealth createTarnelServerHealth() const;

    QElapsedTimer m_sinceStart;
    CpuUseInfoMonitor m_cpu;
    DiskUseInfoMonitor m_database;
    DiskUseInfoMonitor m_attachments;
    TarnelServerHealth m_sample;
    QElapsedTimer m_ageOfSample;
};
