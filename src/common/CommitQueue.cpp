#include "common/CommitQueue.h"

#include "common/DataLayerException.h"

#include <QDebug>
#include <QThread>

void CommitQueue::afterCommit(const QObject* context, Task task, Task ifLost)
{
    Q_ASSERT(context && QThread::currentThread() == thread());
    if (m_isTransactionOpen)
        m_waiting.push_back({context, std::move(task), std::move(ifLost)});
    else if (task)
        task();
}

void CommitQueue::inOrder(const QObject* context, Task task)
{
    Q_ASSERT(context && QThread::currentThread() == thread());
    if (m_isTransactionOpen)
        m_waiting.push_back({context, std::move(task), {}, /*m_dependsOnWrites=*/false});
    else
        task();
}

void CommitQueue::onRolledBack(Mark since)
{
    m_hasLostWrites = true;
    for (size_t i = since - std::min(since, m_takenCount); i < m_waiting.size(); ++i) {
        Entry& entry = m_waiting[i];
        if (std::exchange(entry.m_dependsOnWrites, false))
            entry.m_task = std::move(entry.m_ifLost);
    }
}

void CommitQueue::onTransactionEnded()
{
    // What the receivers queue stands behind the tasks that are there.
    if (std::exchange(m_hasLostWrites, false))
        emit writesLost();

    for (Entry& entry : m_waiting)
        entry.m_dependsOnWrites = false;

    m_isTransactionOpen = false;
    while (!m_waiting.empty() && !m_isTransactionOpen) {
        const Entry entry = std::move(m_waiting.front());
        m_waiting.pop_front();
        ++m_takenCount;
        run(entry);
    }
}

// A task that fails must not take the answers of others with it.
void CommitQueue::run(const Entry& entry)
{
    try {
        if (entry.m_context && entry.m_task)
            entry.m_task();
    } catch (const DataLayerException& exception) {
        qCritical().noquote() << exception.toString();
        emit writesLost();
    }
}
