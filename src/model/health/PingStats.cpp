#include "model/health/PingStats.h"

#include <limits>
#include <numeric>

namespace {

constexpr int BestScore = 5;
constexpr int WorstScore = 1;
constexpr int LatencyStepInMillis = 100;
constexpr int JitterStepInMillis = 10;

} // namespace

int PingScore::calculateScore(int value, int step)
{
    int score = BestScore;
    for (qint64 limit = step; score > WorstScore && value >= limit; limit += step)
        --score;
    return score;
}

int PingScore::connectionQualityScore() const
{
    const int latencyScore = calculateScore(m_latencyInMillis, LatencyStepInMillis);
    const int jitterScore = calculateScore(m_jitterInMillis, JitterStepInMillis);
    return (latencyScore + jitterScore) / 2;
}

void PingStats::appendRoundTripTimeInMillis(qint16 time)
{
    m_roundTripTimesInMillis.append(time);
    while (m_roundTripTimesInMillis.size() > MaxTimes)
        m_roundTripTimesInMillis.removeFirst();
}

QList<qint16> PingStats::tail(qint64 count) const
{
    return m_roundTripTimesInMillis.last(std::clamp<qint64>(count, 0, m_roundTripTimesInMillis.size()));
}

qint16 PingStats::latencyInMillis() const
{
    const QList<qint16>& times = m_roundTripTimesInMillis;
    if (times.isEmpty())
        return 0;
    return qint16(std::accumulate(times.begin(), times.end(), qint64(0)) / times.size());
}

qint16 PingStats::jitterInMillis() const
{
    const QList<qint16>& times = m_roundTripTimesInMillis;
    if (times.size() < 2)
        return 0;
    qint64 sum = 0;
    for (qsizetype i = 1; i < times.size(); ++i)
        sum += std::abs(times[i] - times[i - 1]);

    // Two times can be further apart than 16 bits hold. Wrapped around, that would be the best grade.
    return qint16(std::min<qint64>(sum / (times.size() - 1), std::numeric_limits<qint16>::max()));
}

QString PingStats::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_roundTripTimesInMillis))
        .append(LOG_PAIR(jitterInMillis()))
        .append("pingScore", pingScore())
        .toString();
}

QString PingTimes::toString() const
{
    return "QString PingTimes[" + logTextOfEntries(m_roundTripTimesByUserId, "=") + "]";
}
