// The scheduled green timers of one thread, in the order in which they fire: by due time, and among equals
// the one scheduled last first. Removing one costs the same however many share its due time.
#pragma once

#include <QHash>
#include <QList>

#include <map>
#include <optional>

class GreenTimer;

class GreenTimerMap
{
public:
    std::optional<qint64> findKey(const GreenTimer* timer) const;
    void reinsert(qint64 dueTime, GreenTimer* timer);
    void remove(const GreenTimer* timer);
    QList<GreenTimer*> takeByKeyLessThan(qint64 limit);
    bool isEmpty() const { return m_places.isEmpty(); }

private:
    using Timers = std::multimap<qint64, GreenTimer*>;

    Timers m_timersByDueTime;
    QHash<const GreenTimer*, Timers::iterator> m_places;
};
