// The span between two instants. Their order is not checked.
#pragma once

#include "common/Record.h"

struct TimeRange
{
    bool m_isNull = true;
    qint64 m_fromUtcInMillis = 0;
    qint64 m_toUtcInMillis = 0;

    TimeRange() = default;
    TimeRange(qint64 fromUtcInMillis, qint64 toUtcInMillis);

    qint64 durationInMillis() const;

    // In these two, the null range counts as the range from 0 to 0.
    bool operator==(const TimeRange& other) const;
    QString toString() const;

    FIELDS(m_fromUtcInMillis, m_toUtcInMillis)
};
