#include "network/impl/RequestLane.h"

#include <QElapsedTimer>
#include <QScopeGuard>

#include <utility>

namespace {

constexpr qint64 NanosecondsBetweenBreaks = 5'000'000;

// The time alone would not bound the answers: a picture that is kept in memory costs the main thread next to
// nothing, however large it is.
constexpr qint64 AnswerSizeBetweenBreaks = 1024 * 1024;

} // namespace

RequestLane::RequestLane(Mailbox* mainMailbox, LongWorkScheduler* turns, Mailbox::Task onBreak)
    : m_mainMailbox(mainMailbox),
      m_turns(turns),
      m_onBreak(std::move(onBreak))
{
}

void RequestLane::post(Mailbox::Task task)
{
    QMutexLocker lock(&m_mutex);
    m_tasks.append(std::move(task));
    const bool wasIdle = std::exchange(m_isIdle, false);
    const bool wasUnhurried = std::exchange(m_isTurnUnhurried, false);
    lock.unlock();
    if (wasIdle)
        askForTurn(&Mailbox::post);
    else if (wasUnhurried)
        m_mainMailbox->wakeUp();
}

void RequestLane::postPastTheLane(Mailbox::Task task)
{
    m_mainMailbox->post([lane = shared_from_this(), task = std::move(task)] {
        // Until then the lane stands still, or what the client has sent since could come first.
        lane->beginWorkAside(MaxWorkAside);
        lane->m_turns->takeTurn(lane->m_account, [lane, task](QDeadlineTimer) {
            const auto evenIfItThrows = qScopeGuard([&] { lane->endWorkAside(MaxWorkAside); });
            task();
        });
    });
}

void RequestLane::postUnhurried(Mailbox::Task task)
{
    const QMutexLocker lock(&m_mutex);
    m_tasks.append(std::move(task));
    if (!std::exchange(m_isIdle, false))
        return;

    // The turn is put into the mailbox under the lock. As soon as that is free, post() may see the flag and
    // wake the main thread, which must then find the turn.
    m_isTurnUnhurried = true;
    m_mainMailbox->postUnhurried([lane = shared_from_this()] { lane->takeTurn(); });
}

void RequestLane::endBreak()
{
    askForTurn(&Mailbox::post);
}

void RequestLane::endWorkAside(int weight)
{
    m_workAside -= weight;
    m_hasWorkAsideEndedSinceBreak = true;
    if (std::exchange(m_isWaitingForWorkAside, false))
        askForTurn(&Mailbox::post);
}

// Queues the lane for its next turn. A lane without a task falls idle instead, and its next task asks for the
// turn.
void RequestLane::askForTurn(void (Mailbox::*post)(Mailbox::Task))
{
    QMutexLocker lock(&m_mutex);
    m_isIdle = m_tasks.isEmpty();
    if (m_isIdle)
        return;
    lock.unlock();
    (m_mainMailbox->*post)([lane = shared_from_this()] { lane->takeTurn(); });
}

void RequestLane::takeTurn()
{
    m_turns->takeTurn(m_account, [lane = shared_from_this()](QDeadlineTimer end) { lane->work(end); });
}

void RequestLane::work(QDeadlineTimer end)
{
    m_isWaitingForWorkAside = m_workAside >= MaxWorkAside;
    if (m_isWaitingForWorkAside)
        return;

    const auto evenIfItThrows = qScopeGuard([this] { goOn(); });
    while (const Mailbox::Task task = takeTask()) {
        QElapsedTimer timer;
        timer.start();
        const auto countTime = qScopeGuard([&] { m_nanosecondsSinceBreak += timer.nsecsElapsed(); });
        task();
        if (end.hasExpired() || isBreakDue() || m_workAside >= MaxWorkAside)
            break;
    }
}

// Empty if there is none.
Mailbox::Task RequestLane::takeTask()
{
    const QMutexLocker lock(&m_mutex);
    m_isTurnUnhurried = false;
    return m_tasks.isEmpty() ? Mailbox::Task() : m_tasks.dequeue();
}

// Whenever work aside has ended, a break is due. As a rule such work makes large answers, and the time that
// it takes elsewhere is not counted here.
bool RequestLane::isBreakDue() const
{
    return m_nanosecondsSinceBreak >= NanosecondsBetweenBreaks
           || m_answerSizeSinceBreak >= AnswerSizeBetweenBreaks || m_hasWorkAsideEndedSinceBreak;
}

void RequestLane::goOn()
{
    if (!isBreakDue())
        return askForTurn(&Mailbox::postFollowUp);
    m_nanosecondsSinceBreak = 0;
    m_answerSizeSinceBreak = 0;
    m_hasWorkAsideEndedSinceBreak = false;
    m_onBreak();
}
