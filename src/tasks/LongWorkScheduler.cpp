#include "tasks/LongWorkScheduler.h"

#include "common/CommitQueue.h"

#include <QElapsedTimer>
#include <QScopeGuard>
#include <QThread>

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

// Those who come now leave half of a pass to those who have had to wait. Whoever is known to be light passes
// by all the same, unless a crowd of them takes too long. When much has been written, his answer would have
// to wait for the commit anyway.
void LongWorkScheduler::takeTurn(const Account& account, Turn turn)
{
    Q_ASSERT(QThread::currentThread() == thread());
    const qint64 nanosecondsForHim =
        account->isKnownToBeLight() ? 3 * m_writing.m_nanoseconds : m_writing.m_nanoseconds / 2;
    const bool passesBy = !account->isInDebt() && m_writing.m_usedNanoseconds < nanosecondsForHim
                          && !m_commitQueue->isCommitUrgent();
    if (passesBy)
        take({account, [&](QDeadlineTimer) { turn(QDeadlineTimer()); }}, &m_writing);
    else
        add(&m_writing.m_queue, {account, std::move(turn), TimeAccount::now()});
}

void LongWorkScheduler::start(LongWork<void> work, LongWorkRun::Terms terms)
{
    Q_ASSERT(QThread::currentThread() == thread());
    const auto run = std::make_shared<LongWorkRun>(this, std::move(work), std::move(terms));
    Budget* budget = budgetOf(run);
    // What writes is the end of a turn that its requester has had already, as a rule.
    const Account& account = run->m_terms.m_account;
    const bool owesNothing = account && !account->isInDebt();
    const bool passesBy = !run->isReading()
                          || ((owesNothing || (budget->m_queue.empty() && m_readersWithoutPlace.empty()))
                              && mayReadNow({account}));
    if (run->m_terms.m_pace == LongWorkRun::Pace::Prompt || (passesBy && !budget->isUsedUp()))
        take(nextTurnOf(run), budget);
    else
        run->waitToBegin();
}

void LongWorkScheduler::add(const Run& run, Place place)
{
    const Account& account = run->m_terms.m_account;
    Waiting waiting = nextTurnOf(run);
    waiting.m_arrival = account ? run->m_arrival : TimeAccount::now();
    // A light reader may have become a large one since his last turn.
    if (run->isReading() && account && !run->m_placeInMemory)
        return add(&m_readersWithoutPlace, std::move(waiting));
    if (place == Place::First)
        waiting.m_arrival = 0;
    add(&budgetOf(run)->m_queue, std::move(waiting));
}

void LongWorkScheduler::add(Queue* queue, Waiting waiting)
{
    const qint64 place = waiting.place();
    queue->emplace(place, std::move(waiting));
    wakeUp();
}

// Who sends ten requests at once owes nothing yet. Since then he may have had his turn with one, and now lets
// others pass with the rest.
LongWorkScheduler::Queue::iterator LongWorkScheduler::firstOf(Queue* queue)
{
    auto first = queue->begin();
    while (first != queue->end() && first->second.place() > first->first) {
        auto entry = queue->extract(first);
        entry.key() = entry.mapped().place();
        queue->insert(std::move(entry));
        first = queue->begin();
    }
    return first;
}

void LongWorkScheduler::wakeUp(int pauseMs)
{
    if (!m_nextPass.isActive() || m_nextPass.interval() != pauseMs)
        m_nextPass.start(pauseMs);
}

// What nobody has asked for himself is what others wait for. Whoever may turn out to read much waits only if
// there have been such surprises already.
bool LongWorkScheduler::mayReadNow(const Waiting& reader) const
{
    const Account& account = reader.m_account;
    const long largeReaderCount = m_largeReaderPlaces.use_count() - 1;
    if (account && (reader.m_readsMuch || account->isInDebt()))
        return largeReaderCount < MaxLargeReaders;
    return !account || account->isKnownToBeLight() || largeReaderCount <= MaxLargeReaders;
}

LongWorkScheduler::Budget* LongWorkScheduler::budgetOf(const Run& run)
{
    return run->isReading() ? &m_reading : &m_writing;
}

LongWorkScheduler::Waiting LongWorkScheduler::nextTurnOf(const Run& run)
{
    const Turn turn = [this, run](QDeadlineTimer end) {
        const Account& account = run->m_terms.m_account;
        if (run->isReading() && !run->m_placeInMemory && account && (run->m_readsMuch || account->isInDebt()))
            run->m_placeInMemory = m_largeReaderPlaces;
        run->takeTurn(end);
    };
    Waiting next{run->m_terms.m_account, turn};
    next.m_readsMuch = run->m_readsMuch;
    if (run->isReading() && m_readUnderOneLock)
        next.m_turn = [this, turn](QDeadlineTimer end) { m_readUnderOneLock([&] { turn(end); }); };
    return next;
}

// If a turn fails, the exception leaves here, and the others go on in the next pass.
void LongWorkScheduler::onPass()
{
    const auto beginNextPass = qScopeGuard([this] {
        m_reading.m_usedNanoseconds = 0;
        m_writing.m_usedNanoseconds = m_isLeftToNewcomers ? m_writing.m_nanoseconds / 2 : 0;
    });
    // Newcomers may have used up the whole pass. Then the next one belongs to those who wait.
    const bool isUsedUp = m_writing.isUsedUp() || m_commitQueue->isCommitUrgent();
    m_isLeftToNewcomers = isUsedUp && !m_isLeftToNewcomers && !m_writing.m_queue.empty();
    if (m_reading.m_queue.empty() && m_readersWithoutPlace.empty() && m_writing.m_queue.empty())
        return m_nextPass.stop();

    // Those who write little share one commit. Somebody always has his turn.
    for (size_t waiting = m_isLeftToNewcomers ? 0 : m_writing.m_queue.size(); waiting > 0; --waiting) {
        takeOut(&m_writing.m_queue, firstOf(&m_writing.m_queue), &m_writing);
        if (m_writing.isUsedUp() || m_commitQueue->isCommitUrgent())
            break;
    }
    // Those who have just come leave half of it, here too.
    m_reading.m_usedNanoseconds = std::min(m_reading.m_usedNanoseconds, m_reading.m_nanoseconds / 2);
    while (!m_reading.isUsedUp()) {
        const auto next = std::find_if(firstOf(&m_readersWithoutPlace), m_readersWithoutPlace.end(),
                                       [this](const auto& entry) { return mayReadNow(entry.second); });
        if (next != m_readersWithoutPlace.end())
            takeOut(&m_readersWithoutPlace, next, &m_reading);
        else if (!m_reading.m_queue.empty())
            takeOut(&m_reading.m_queue, firstOf(&m_reading.m_queue), &m_reading);
        else
            break;
    }
    // Only the encoding of an answer lets the next reader begin, which is no reason to go round and round.
    if (m_reading.m_queue.empty() && m_writing.m_queue.empty() && !m_readersWithoutPlace.empty())
        wakeUp(/*pauseMs=*/1);
}

void LongWorkScheduler::takeOut(Queue* queue, Queue::iterator next, Budget* budget)
{
    const Waiting waiting = std::move(next->second);
    queue->erase(next);
    take(waiting, budget);
}

// One turn can begin another, whose time counts only for that.
void LongWorkScheduler::take(const Waiting& next, Budget* budget)
{
    // Before the timer of the commit, so that whoever waits shares it.
    if (!m_nextPass.isActive())
        wakeUp();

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
