/*
 * Gives a task one slice at a time, at once if nobody is ahead and otherwise from a repeating
 * timer. An unfinished task goes back in line together with its hold, so its requester's later
 * messages go on waiting. Time spent on either path adds up until the next timer pass clears it.
 */
#include "network_message_processor/WaitingLine.h"

#include "network/TcpConnection.h"

#include <QElapsedTimer>

WaitingLine::WaitingLine(std::function<bool()> mayBegin) : m_mayBegin(std::move(mayBegin))
{
    m_nextPass.callOnTimeout([this] { workOff(); });
}

void WaitingLine::run(TcpConnection* requester, Task task)
{
    if (m_waiting.empty() && mayRunNext() && spendTimeOn(task) == Progress::Done)
        return;
    add({requester, requester ? requester->holdBackMessages() : nullptr, std::move(task)});
}

void WaitingLine::add(Waiting waiting)
{
    m_waiting.push_back(std::move(waiting));
    if (!m_nextPass.isActive())
        m_nextPass.start();
}

void WaitingLine::workOff()
{
    m_spentNanoseconds = 0;
    while (!m_waiting.empty() && mayRunNext()) {
        Waiting next = std::move(m_waiting.front());
        m_waiting.pop_front();
        // A request made in-process has neither hold nor requester, so a null requester alone does
        // not mean that somebody left.
        const bool hasLeft = next.m_holdOnHisMessages && !next.m_requester;
        if (!hasLeft && spendTimeOn(next.m_task) == Progress::Unfinished)
            add(std::move(next));
    }
    if (m_waiting.empty())
        m_nextPass.stop();
}

bool WaitingLine::mayRunNext() const
{
    // With 3 ms spent another slice may begin, with 5 none; an empty condition counts as met.
    return m_spentNanoseconds < SliceMs * 1'000'000 && (!m_mayBegin || m_mayBegin());
}

Progress WaitingLine::spendTimeOn(const Task& task)
{
    QElapsedTimer timer;
    timer.start();
    const Progress progress = task();
    m_spentNanoseconds += timer.nsecsElapsed();
    return progress;
}
