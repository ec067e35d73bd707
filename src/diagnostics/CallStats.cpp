/*
 * Creates a counter when an id's first call finishes and adds later calls to it; the sorted list
 * is a copy that later calls leave unchanged.
 */
#include "diagnostics/CallStats.h"

#include <algorithm>

void CallStats::onCallFinished(int id, qint64 nanoseconds)
{
    auto counter = m_counters.find(id);
    if (counter == m_counters.end())
        counter = m_counters.emplace(id, id);
    counter->onCallFinished(nanoseconds);
}

QList<CallCounter> CallStats::callCountersSortedBySummaryElapsed() const
{
    QList<CallCounter> counters = m_counters.values();
    std::ranges::sort(counters, std::greater(), &CallCounter::summaryNanosecsElapsed);
    return counters;
}
