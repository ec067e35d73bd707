#include "common/impl/GreenTimerMap.h"

std::optional<qint64> GreenTimerMap::findKey(const GreenTimer* timer) const
{
    const auto place = m_places.constFind(timer);
    return place == m_places.cend() ? std::nullopt : std::optional(place.value()->first);
}

void GreenTimerMap::reinsert(qint64 dueTime, GreenTimer* timer)
{
    remove(timer);
    const auto firstNotEarlier = m_timersByDueTime.lower_bound(dueTime);
    m_places.insert(timer, m_timersByDueTime.emplace_hint(firstNotEarlier, dueTime, timer));
}

void GreenTimerMap::remove(const GreenTimer* timer)
{
    const auto place = m_places.constFind(timer);
    if (place == m_places.cend())
        return;
    m_timersByDueTime.erase(place.value());
    m_places.erase(place);
}

QList<GreenTimer*> GreenTimerMap::takeByKeyLessThan(qint64 limit)
{
    QList<GreenTimer*> timers;
    while (!m_timersByDueTime.empty() && m_timersByDueTime.begin()->first < limit) {
        timers.append(m_timersByDueTime.begin()->second);
        remove(timers.last());
    }
    return timers;
}
