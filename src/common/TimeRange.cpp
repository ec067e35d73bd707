#include "common/TimeRange.h"

#include "common/TimeUtil.h"

TimeRange::TimeRange(qint64 fromUtcInMillis, qint64 toUtcInMillis)
    : m_isNull(false),
      m_fromUtcInMillis(fromUtcInMillis),
      m_toUtcInMillis(toUtcInMillis)
{
}

qint64 TimeRange::durationInMillis() const
{
    // Unsigned, because clients choose the ends and the difference may overflow.
    return qint64(quint64(m_toUtcInMillis) - quint64(m_fromUtcInMillis));
}

bool TimeRange::operator==(const TimeRange& other) const
{
    return m_fromUtcInMillis == other.m_fromUtcInMillis && m_toUtcInMillis == other.m_toUtcInMillis;
}

QString TimeRange::toString() const
{
    const QString format = "MMM d, yyyy HH:mm:ss";
    return TimeUtil::formatDateTime(m_fromUtcInMillis, format) + " - "
           + TimeUtil::formatDateTime(m_toUtcInMillis, format);
}
