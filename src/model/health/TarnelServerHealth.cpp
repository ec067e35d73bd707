#include "model/health/TarnelServerHealth.h"

namespace {

constexpr qint64 UnknownFreeDiskSpace = -1;

} // namespace

bool TarnelServerHealth::fromByteArray(const QByteArray& bytes, TarnelServerHealth* health)
{
    if (bytes.isEmpty()) {
        *health = {};
        return true;
    }
    ArgList args;
    if (!ArgList::fromByteArray(bytes, &args))
        return false;

    // It completes the older form, and is one more ignored item behind the current one.
    args.appendInt64(UnknownFreeDiskSpace);
    return ListRecord::fromByteArray(args.data(), health);
}

QString TarnelServerHealth::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_isNull))
        .append(LOG_PAIR(m_serverUptimeInMillis))
        .append(LOG_PAIR(m_samplingTimestampInMillis))
        .append(LOG_PAIR(m_totalDiskSpaceInBytes))
        .append(LOG_PAIR(m_diskSpaceUsedByDatabaseInBytes))
        .append(LOG_PAIR(m_diskSpaceUsedByAttachmentsInBytes))
        .append(LOG_PAIR(m_totalRamInBytes))
        .append(LOG_PAIR(m_freeRamInBytes))
        .append(LOG_PAIR(m_ramUsedByCurrentProcessInBytes))
        .append(LOG_PAIR(m_totalCpuUsageInPercents))
        .append(LOG_PAIR(m_cpuUsageByCurrentProcessInPercents))
        .append(LOG_PAIR(m_cpuUsageByMainThreadInPercents))
        .append(LOG_PAIR(m_tcpDataInputInBytesPerSecond))
        .append(LOG_PAIR(m_tcpDataOutputInBytesPerSecond))
        .append(LOG_PAIR(m_udpDataInputInBytesPerSecond))
        .append(LOG_PAIR(m_udpDataOutputInBytesPerSecond))
        .toString();
}
