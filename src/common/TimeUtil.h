// Every instant in the server is a count of milliseconds since 1970 in UTC, "UTC millis". Here such counts
// meet the calendar, and instants and durations become text.
#pragma once

#include <QDateTime>
#include <QString>

namespace TimeUtil {

QDateTime utcMillisToDateTime(qint64 utcMillis);
QDate toDate(qint64 utcMillis);
qint64 toUtcMillis(const QDateTime& dateTime);

// Midnight in UTC.
qint64 toUtcMillis(const QDate& date);

// Now, but later than the change before. Clients tell the states of an entity apart by their times alone:
// with two changes in one millisecond, who has fetched the first would never ask for the second.
qint64 timeOfNextChange(qint64 lastModifiedUtcMillis);

// In UTC, by a format of QDateTime::toString.
QString formatDateTime(qint64 utcMillis, const QString& format);

QString toStringWithLeadingZeros(qint64 number, int width);

// By a pattern such as "dd hh:mm:ss.zzz". There is no escape: every d, h, m, s and z is replaced. A negative
// duration gets a "-" in front of the whole text.
QString formatDuration(qint64 millis, const QString& pattern);

// From the largest unit that is not zero downwards: "1h:0m:0s:0z", "1s:500z". Empty for 0.
QString formatUptime(qint64 millis);

// A stamp is a local time in the form of __TIMESTAMP__: "Tue Aug 18 17:04:05 2026".
QDateTime timestampToDateTime(const QString& timestamp);

// yyMMddHH in UTC; 0 for a stamp that cannot be read.
int timestampToBuildNumber(const QString& timestamp);

} // namespace TimeUtil
