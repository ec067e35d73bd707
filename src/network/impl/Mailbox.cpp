#include "network/impl/Mailbox.h"

#include <QDeadlineTimer>
#include <QScopeGuard>

#include <utility>

namespace {

// Fewer tasks are no crowd, and the delivery ends with them. So on a quiet server a client that waits for
// each answer always has its next request served in a later pass.
constexpr size_t MinCrowdSize = 8;

} // namespace

void Mailbox::post(Task task)
{
    postUnhurried(std::move(task));
    wakeUp();
}

void Mailbox::postUnhurried(Task task)
{
    const QMutexLocker lock(&m_mutex);
    m_posted.push_back(std::move(task));
}

void Mailbox::postFollowUp(Task task)
{
    m_followUps.push_back(std::move(task));
    if (!m_areFollowUpsNext)
        wakeUp();
}

void Mailbox::wakeUp()
{
    if (!m_isWakeUpPending.exchange(true))
        QMetaObject::invokeMethod(this, &Mailbox::deliver, Qt::QueuedConnection);
}

void Mailbox::deliver()
{
    // A task that throws must not take the rest of its batch with it.
    auto resumeLater = qScopeGuard([this] { wakeUp(); });

    m_isWakeUpPending = false;
    const QDeadlineTimer end(m_maxDeliveryMs);
    bool isCrowded = false;
    do {
        takePosted();
        isCrowded = m_batch.size() >= MinCrowdSize;
        m_areFollowUpsNext = true;
        runBatch();
        m_areFollowUpsNext = false;
        addToBatch(&m_followUps);
        runBatch();
    } while ((isCrowded || !m_followUps.empty()) && !end.hasExpired());

    resumeLater.dismiss();
}

void Mailbox::takePosted()
{
    const QMutexLocker lock(&m_mutex);
    addToBatch(&m_posted);
}

void Mailbox::addToBatch(std::deque<Task>* tasks)
{
    if (m_batch.empty()) {
        m_batch.swap(*tasks);
        return;
    }
    std::move(tasks->begin(), tasks->end(), std::back_inserter(m_batch));
    tasks->clear();
}

void Mailbox::runBatch()
{
    while (!m_batch.empty()) {
        const Task task = std::move(m_batch.front());
        m_batch.pop_front();
        task();
    }
}
