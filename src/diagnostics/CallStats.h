// Sums up how often and for how long something was called, by an id such as a message type. For one thread.
#pragma once

#include <QHash>
#include <QList>

class CallCounter
{
public:
    explicit CallCounter(int id) : m_id(id) {}

    int id() const { return m_id; }
    qint64 callCount() const { return m_callCount; }
    qint64 summaryNanosecsElapsed() const { return m_nanoseconds; }
    qint64 summaryMicrosecsElapsed() const { return m_nanoseconds / 1'000; }
    qint64 summaryMillisecsElapsed() const { return m_nanoseconds / 1'000'000; }

    void onCallFinished(qint64 nanoseconds)
    {
        ++m_callCount;
        m_nanoseconds += nanoseconds;
    }

private:
    int m_id;
    qint64 m_callCount = 0;
    qint64 m_nanoseconds = 0;
};

class CallStats
{
public:
    void onCallFinished(int id, qint64 nanoseconds);
    void clear() { m_counters.clear(); }

    // The largest sum first.
    QList<CallCounter> callCountersSortedBySummaryElapsed() const;

private:
    QHash<int, CallCounter> m_counters;
};
