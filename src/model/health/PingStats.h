// The quality of a session's connection, from the round-trip times that its client reports with each ping.
#pragma once

#include "common/Record.h"

#include <QMultiMap>

struct PingScore : Record<PingScore>
{
    qint16 m_latencyInMillis = 0;
    qint16 m_jitterInMillis = 0;

    FIELDS(m_latencyInMillis, m_jitterInMillis)

    // 5 for a value below one step, and one less for each further step, down to 1.
    static int calculateScore(int value, int step);

    // From 5, the best, to 1.
    int connectionQualityScore() const;
};

// The latest times of one session, oldest first. They are the client's word: any number may stand here.
class PingStats
{
public:
    static constexpr qsizetype MaxTimes = 64;

    PingStats() = default;
    explicit PingStats(const QList<qint16>& times) : m_roundTripTimesInMillis(times) {}

    void appendRoundTripTimeInMillis(qint16 time);
    void clear() { m_roundTripTimesInMillis.clear(); }

    // The last times, as many as there are of that count.
    QList<qint16> tail(qint64 count) const;

    // The mean time, and the mean distance from one time to the next.
    qint16 latencyInMillis() const;
    qint16 jitterInMillis() const;
    PingScore pingScore() const { return PingScore::of(latencyInMillis(), jitterInMillis()); }

    QString toString() const;

private:
    QList<qint16> m_roundTripTimesInMillis;
};

struct PingTimes : Record<PingTimes>
{
    QMultiMap<qint64, QList<qint16>> m_roundTripTimesByUserId; // one list for each session of the user

    FIELDS(m_roundTripTimesByUserId)

    QString toString() const;
};
