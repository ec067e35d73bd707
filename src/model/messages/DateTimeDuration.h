// When a meeting begins, and how long it lasts.
#pragma once

#include "common/Record.h"

class QDateTime;

struct DateTimeDuration : NullableRecord<DateTimeDuration>
{
    qint64 m_dateTimeUtcMillis = 0;
    qint64 m_durationMillis = 0;

    FIELDS(m_dateTimeUtcMillis, m_durationMillis)

    // In the time zone of the process.
    QDateTime dateTime() const;
    int duration() const { return int(m_durationMillis); }

    // The two bare numbers, or no bytes for null. Any other length is logged and reads as null.
    static constexpr qsizetype SerializedSize = 16;
    QByteArray toByteArray() const;
    static DateTimeDuration fromByteArray(QByteArrayView bytes);

    // "Mar 05, 2026 14:30 PM, 01:30"
    QString toFormattedString() const;
    QString toDebugString() const;
    QString toString() const { return toDebugString(); }
};

template<>
inline constexpr const char* logSuffix<DateTimeDuration> = ".toDebugString()";
