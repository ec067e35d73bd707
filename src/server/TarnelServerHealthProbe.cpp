/*
 * Collects figures about disk, memory, processor and uptime into one record and keeps it for a
 * short time. A request goes to tarnelServerHealth, which hands out the kept record while it is
 * fresh and otherwise has createTarnelServerHealth fill a new one. That reads memory on the spot
 * and takes the disk and processor figures from the monitors that are members of the probe.
 */
#include "server/TarnelServerHealthProbe.h"

#include "diagnostics/RamInfo.h"

#include <QDateTime>

namespace {

constexpr qint64 MaxAgeOfSampleMs = 1000;

} // namespace

TarnelServerHealthProbe::TarnelServerHealthProbe(const QString& databasePath, const QString& attachmentsDir,
                                                 QObject* parent)
    : QObject(parent),
      m_database(databasePath),
      m_attachments(attachmentsDir)
{
    m_sinceStart.start();
}

const TarnelServerHealth& TarnelServerHealthProbe::tarnelServerHealth()
{
    // The first call finds a null sample, so the age, which has not been started yet, is not asked
    // for. Later calls within 1000 ms get the same sample.
    if (m_sample.isNull() || m_ageOfSample.hasExpired(MaxAgeOfSampleMs)) {
        m_ageOfSample.start();
        m_sample = createTarnelServerHealth();
    }
    // A reference to the member: the next renewal overwrites what the caller sees through it.
    return m_sample;
}

// Traffic is not measured: its four rates stay 0.
TarnelServerHealth TarnelServerHealthProbe::createTarnelServerHealth() const
{
    const RamInfo ram = RamInfo::fetch();

    TarnelServerHealth health;
    // Without this the kept sample would still count as null, and each call would make a new one.
    health.m_isNull = false;
    health.m_serverUptimeInMillis = uptimeMs();
    health.m_samplingTimestampInMillis = QDateTime::currentMSecsSinceEpoch();
    health.m_totalDiskSpaceInBytes = m_database.info().m_totalBytes;
    health.m_freeDiskSpaceInBytes = m_database.info().m_freeBytes;
    health.m_diskSpaceUsedByDatabaseInBytes = m_database.info().m_usedBytes;
    health.m_diskSpaceUsedByAttachmentsInBytes = m_attachments.info().m_usedBytes;
    health.m_totalRamInBytes = ram.m_systemTotalRamInBytes;
    health.m_freeRamInBytes = ram.m_systemFreeRamInBytes;
    health.m_ramUsedByCurrentProcessInBytes = ram.m_currentProcessRamUseInBytes;
    health.m_totalCpuUsageInPercents = m_cpu.info().m_systemBusyInPercents;
    health.m_cpuUsageByCurrentProcessInPercents = m_cpu.info().m_processShareInPercents;
    health.m_cpuUsageByMainThreadInPercents = m_cpu.info().m_mainThreadShareInPercents;
    return health;
}
