/*
 * Runs a task at once while nobody waits, time is left and the rooms are at hand, and otherwise
 * queues it for a repeating timer that works from the front. Both paths charge one time account,
 * which only a timer pass clears. The limit is checked between tasks, so one that has begun runs
 * to its end.
 */
#include "network_message_processor/SynchronisationQueue.h"

#include "engine/messages/TextMessageEngine.h"
#include "network/TcpConnection.h"

#include <QElapsedTimer>

namespace {

constexpr qint64 NanosecondsPerPass = 5'000'000;

} // namespace

SynchronisationQueue::SynchronisationQueue(const TextMessageEngine* messages) : m_messages(messages)
{
    m_nextPass.callOnTimeout([this] { workOff(); });
}

void SynchronisationQueue::run(TcpConnection* requester, Task task)
{
    if (m_waiting.empty() && mayRunNext())
        return spendTimeOn(task);
    m_waiting.push_back({requester, requester->holdBackMessages(), std::move(task)});
    if (!m_nextPass.isActive())
        m_nextPass.start();
}

void SynchronisationQueue::workOff()
{
    m_spentNanoseconds = 0;
    while (!m_waiting.empty() && mayRunNext()) {
        // Taken out first, so the task may itself call run(); its hold lasts until this turn of
        // the loop ends.
        const Waiting next = std::move(m_waiting.front());
        m_waiting.pop_front();
        if (next.m_requester)
            spendTimeOn(next.m_task);
    }
    if (m_waiting.empty())
        m_nextPass.stop();
}

bool SynchronisationQueue::mayRunNext()
{
    // Once 5 ms are spent, preloadRooms() is not called again in this pass.
    return m_spentNanoseconds < NanosecondsPerPass && m_messages->preloadRooms();
}

void SynchronisationQueue::spendTimeOn(const Task& task)
{
    QElapsedTimer timer;
    timer.start();
    task();
    m_spentNanoseconds += timer.nsecsElapsed();
}
