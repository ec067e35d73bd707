// One sample of the server's uptime, disk, memory, processor load and traffic.
#pragma once

#include "serialization/Fields.h"

struct TarnelServerHealth : ListRecord<TarnelServerHealth>
{
    static constexpr bool isWrittenWhenNull = true;
    static constexpr Unreadable unreadable = Unreadable::LogsNothing;

    qint64 m_serverUptimeInMillis = 0;
    qint64 m_samplingTimestampInMillis = 0;
    qint64 m_totalDiskSpaceInBytes = 0;
    qint64 m_diskSpaceUsedByDatabaseInBytes = 0;
    qint64 m_diskSpaceUsedByAttachmentsInBytes = 0;
    qint64 m_totalRamInBytes = 0;
    qint64 m_freeRamInBytes = 0;
    qint64 m_ramUsedByCurrentProcessInBytes = 0;
    double m_totalCpuUsageInPercents = 0;
    double m_cpuUsageByCurrentProcessInPercents = 0;
    double m_cpuUsageByMainThreadInPercents = 0;
    qint32 m_tcpDataInputInBytesPerSecond = 0;
    qint32 m_tcpDataOutputInBytesPerSecond = 0;
    qint32 m_udpDataInputInBytesPerSecond = 0;
    qint32 m_udpDataOutputInBytesPerSecond = 0;
    qint64 m_freeDiskSpaceInBytes = 0; // -1 from a peer that does not send it

    FIELDS(m_serverUptimeInMillis, m_samplingTimestampInMillis, m_totalDiskSpaceInBytes,
           m_diskSpaceUsedByDatabaseInBytes, m_diskSpaceUsedByAttachmentsInBytes, m_totalRamInBytes,
           m_freeRamInBytes, m_ramUsedByCurrentProcessInBytes, m_totalCpuUsageInPercents,
           m_cpuUsageByCurrentProcessInPercents, m_cpuUsageByMainThreadInPercents,
           m_tcpDataInputInBytesPerSecond, m_tcpDataOutputInBytesPerSecond, m_udpDataInputInBytesPerSecond,
           m_udpDataOutputInBytesPerSecond, m_freeDiskSpaceInBytes)

    // Empty bytes read as the null sample, although that is written as zeros.
    static bool fromByteArray(const QByteArray& bytes, TarnelServerHealth* health);

    QString toString() const;
};
