#include "tasks/LongWorkScheduler.h"

#include <QElapsedTimer>
#include <QScopeGuard>
#include <QThread>

namespace {

qint64 placeOf(const LongWorkScheduler::Account& account)
{
    return account ? account->place() : TimeAccount().place();
}

} // namespace

LongWorkScheduler::LongWorkScheduler(CommitQueue* commitQueue,
                                     std::function<void(const std::function<void()>&)> readUnderOneLock)
    : m_commitQueue(commitQueue),
      m_readUnderOneLock(std::move(readUnderOneLock))
{
    m_nextPass.callOnTimeout([this] { onPass(); });
}

LongWorkScheduler::~LongWorkScheduler() = default;

LongWorkScheduler::Account LongWorkScheduler::accountOf(qint64 userId)
{
    if (userId <= 0)
        return std::make_shared<TimeAccount>();
    Account& account = m_accountByUserId[userId];
    if (!account)
        account = std::make_shared<TimeAccount>();
    return account;
}

// Newcomers leave half of a pass to those who have had to wait.
void LongWorkScheduler::takeTurn(const Account& account, Turn turn)
{
    Q_ASSERT(QThread::currentThread() == thread());
    const bool isTimeLeft = m_writing.m_usedNanoseconds < m_writing.m_nanoseconds / 2;
    if (isTimeLeft && !account->isInDebt())
        take({account, [&](QDeadlineTimer) { turn(QDeadlineTimer()); }}, &m_writing);
    else
        add(&m_writing, Place::Last, {account, std::move(turn)});
}

void LongWorkScheduler::start(LongWork<void> work, LongWorkRun::Terms terms)
{
    Q_ASSERT(QThread::currentThread() == thread());
    const auto run = std::make_shared<LongWorkRun>(this, std::move(work), std::move(terms));
    Budget* budget = budgetOf(run);
    // What writes is the end of a turn that its requester has had already, as a rule.
    const Account& account = run->m_terms.m_account;
    const bool passesBy = !run->isReading() || budget->m_queue.empty() || (account && !account->isInDebt());
    if (run->m_terms.m_pace == LongWorkRun::Pace::Prompt || (passesBy && !budget->isUsedUp()))
        take(nextTurnOf(run), budget);
    else
        run->waitToBegin();
}

void LongWorkScheduler::add(const Run& run, Place place)
{
    add(budgetOf(run), place, nextTurnOf(run));
}

void LongWorkScheduler::add(Budget* budget, Place place, Waiting waiting)
{
    const qint64 at = place == Place::First ? 0 : placeOf(waiting.m_account);
    budget->m_queue.emplace(at, std::move(waiting));
    if (!m_nextPass.isActive())
        m_nextPass.start();
}

LongWorkScheduler::Budget* LongWorkScheduler::budgetOf(const Run& run)
{
    return run->isReading() ? &m_reading : &m_writing;
}

LongWorkScheduler::Waiting LongWorkScheduler::nextTurnOf(const Run& run)
{
    const Turn turn = [run](QDeadlineTimer end) { run->takeTurn(end); };
    if (!run->isReading() || !m_readUnderOneLock)
        return {run->m_terms.m_account, turn};
    return {run->m_terms.m_account,
            [this, turn](QDeadlineTimer end) { m_readUnderOneLock([&] { turn(end); }); }};
}

// If a turn fails, the exception leaves here, and the others go on in the next pass.
void LongWorkScheduler::onPass()
{
    const auto beginNextPass = qScopeGuard([this] {
        m_reading.m_usedNanoseconds = 0;
        m_writing.m_usedNanoseconds = 0;
    });
    if (m_reading.m_queue.empty() && m_writing.m_queue.empty())
        return m_nextPass.stop();

    // Those who write little share one commit. Nobody has two turns in a pass, and somebody always has one.
    for (size_t waiting = m_writing.m_queue.size(); waiting > 0; --waiting) {
        takeFirst(&m_writing);
        if (m_writing.isUsedUp())
            break;
    }
    while (!m_reading.m_queue.empty() && !m_reading.isUsedUp())
        takeFirst(&m_reading);
}

void LongWorkScheduler::takeFirst(Budget* budget)
{
    const Waiting first = std::move(budget->m_queue.begin()->second);
    budget->m_queue.erase(budget->m_queue.begin());
    take(first, budget);
}

// One turn can begin another, whose time counts only for that.
void LongWorkScheduler::take(const Waiting& next, Budget* budget)
{
    // Before the timer of the commit, so that whoever waits shares it.
    if (!m_nextPass.isActive())
        m_nextPass.start();

    QElapsedTimer timer;
    timer.start();
    const qint64 innerBefore = std::exchange(m_innerNanoseconds, 0);
    const auto evenIfItThrows = qScopeGuard([&] {
        const qint64 all = timer.nsecsElapsed();
        const qint64 own = all - m_innerNanoseconds;
        m_innerNanoseconds = innerBefore + all;
        budget->m_usedNanoseconds += own;
        if (next.m_account)
            next.m_account->charge(own);
    });
    const qint64 leftNanoseconds = std::max<qint64>(budget->m_nanoseconds - budget->m_usedNanoseconds, 0);
    next.m_turn(QDeadlineTimer(std::chrono::nanoseconds(leftNanoseconds)));
}
