#include "tasks/SmartRunnable.h"

#include "diagnostics/ExecutionMonitor.h"

#include <QMutex>
#include <QSet>

namespace {

// The ids of the tasks that exist and have not been interrupted.
class SmartRunnableIdSet
{
public:
    // Never destroyed: pool threads may still be working while the process exits.
    static SmartRunnableIdSet& global()
    {
        static auto* const set = new SmartRunnableIdSet;
        return *set;
    }

    qint64 insertNextSmartRunnableId()
    {
        const QMutexLocker lock(&m_mutex);
        m_liveIds.insert(m_nextId);
        return m_nextId++;
    }

    bool contains(qint64 id) const
    {
        const QMutexLocker lock(&m_mutex);
        return m_liveIds.contains(id);
    }

    void remove(qint64 id)
    {
        const QMutexLocker lock(&m_mutex);
        m_liveIds.remove(id);
    }

private:
    mutable QMutex m_mutex;
    QSet<qint64> m_liveIds;
    qint64 m_nextId = 0;
};

} // namespace

SmartRunnable::SmartRunnable() : m_id(SmartRunnableIdSet::global().insertNextSmartRunnableId()) {}

SmartRunnable::~SmartRunnable()
{
    SmartRunnableIdSet::global().remove(m_id);
}

void SmartRunnable::requestInterruption(qint64 id)
{
    SmartRunnableIdSet::global().remove(id);
}

bool SmartRunnable::isInterruptionRequested() const
{
    return !SmartRunnableIdSet::global().contains(m_id);
}

void SmartRunnable::run()
{
    if (!isInterruptionRequested())
        ExecutionMonitor::execute([this] { runMonitored(); });
}
