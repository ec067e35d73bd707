#include "tasks/LongWorkScheduler.h"

#include "common/CommitQueue.h"

#include <QElapsedTimer>
#include <QScopeGuard>
#include <QThread>

#include <array>

// What somebody writes keeps the others waiting after his turn as well.
constexpr qint64 NanosecondsOfCommitPerByte = 10;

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

void LongWorkScheduler::takeTurn(const Account& account, Turn turn)
{
    Q_ASSERT(QThread::currentThread() == thread());
    const auto waiting = add(&m_requests, {account, std::move(turn)});
    if (nextOf(&m_requests) != waiting)
        return;
    // Whoever has not had to wait does only one thing, and lets those pass who have come meanwhile.
    waiting->second.m_turn = [turn = std::move(waiting->second.m_turn)](QDeadlineTimer) {
        turn(QDeadlineTimer());
    };
    takeOut(&m_requests, waiting);
}

void LongWorkScheduler::start(LongWork<void> work, LongWorkRun::Terms terms)
{
    Q_ASSERT(QThread::currentThread() == thread());
    const auto run = std::make_shared<LongWorkRun>(this, std::move(work), std::move(terms));
    Line* line = lineOf(*run);
    if (run->m_terms.m_pace == LongWorkRun::Pace::Prompt)
        return take(nextTurnOf(run), line);

    const auto waiting = add(line, nextTurnOf(run));
    if (nextOf(line) == waiting)
        takeOut(line, waiting);
    else
        run->waitToBegin();
}

// What nobody has asked for himself is what others wait for, however long it reads.
LongWorkScheduler::Line* LongWorkScheduler::lineOf(const LongWorkRun& run)
{
    if (!run.isReading())
        return &m_longWriters;
    const bool readsMuch = !run.m_terms.m_account || run.placeInMemory() || run.needsPlaceInMemory();
    return readsMuch ? &m_largeReaders : &m_readers;
}

LongWorkScheduler::Waiting LongWorkScheduler::nextTurnOf(const Run& run) const
{
    Turn turn = [run](QDeadlineTimer end) { run->takeTurn(end); };
    if (run->isReading() && m_readUnderOneLock)
        turn = [this, turn](QDeadlineTimer end) { m_readUnderOneLock([&] { turn(end); }); };
    return {run->m_terms.m_account, turn, run};
}

// Readers need their patience only once: with it before each slice, a long history would take too long in a
// crowd.
qint64 LongWorkScheduler::Waiting::place() const
{
    if (!m_account)
        return m_arrival;
    const bool hasPatience = !m_run || !m_run->isReading() || !m_run->m_hasBegun;
    return m_account->placeSince(m_arrival) + (hasPatience ? m_account->patience() : 0);
}

LongWorkScheduler::Queue::iterator LongWorkScheduler::add(Line* line, Waiting waiting)
{
    wakeUp();
    const qint64 place = waiting.place();
    return line->m_queue.emplace(place, std::move(waiting));
}

void LongWorkScheduler::wakeUp(int pauseMs)
{
    if (!m_nextPass.isActive() || m_nextPass.interval() != pauseMs)
        m_nextPass.start(pauseMs);
}

// Whose turn it is in this pass, or the end of the queue. All reasons to wait stand here.
LongWorkScheduler::Queue::iterator LongWorkScheduler::nextOf(Line* line) const
{
    Queue& queue = line->m_queue;
    const bool isWriting = line == &m_requests || line == &m_longWriters;

    // The pass has no time left for this line.
    if (line->m_usedNanoseconds >= line->m_nanosecondsOfPass)
        return queue.end();

    // A second huge text must not get into the same commit. But every pass has a slice of long work, however
    // much the requests have written.
    const bool hasSliceInAnyCase = line == &m_longWriters && line->m_usedNanoseconds == 0;
    if (isWriting && !hasSliceInAnyCase && m_commitQueue->isCommitUrgent())
        return queue.end();

    // Others come first. Who sends ten requests at once owes nothing yet. Since then he may have had his turn
    // with one, and now lets others pass with the rest.
    for (auto first = queue.begin(); first != queue.end() && first->second.place() > first->first;
         first = queue.begin()) {
        auto entry = queue.extract(first);
        entry.key() = entry.mapped().place();
        queue.insert(std::move(entry));
    }
    if (isWriting)
        return queue.begin();

    // Too many read much. Whoever has read little so far may turn out to read much, and waits only if there
    // have been such surprises already.
    const long largeReaderCount = m_largeReaderPlaces.use_count() - 1;
    return std::find_if(queue.begin(), queue.end(), [=](const auto& entry) {
        const LongWorkRun& run = *entry.second.m_run;
        return !run.m_terms.m_account || run.placeInMemory()
               || largeReaderCount < MaxLargeReaders + (run.needsPlaceInMemory() ? 0 : 1);
    });
}

// If a turn fails, the exception leaves here, and the others go on in the next pass.
void LongWorkScheduler::onPass()
{
    // The requests come before the long work, a slice of which may write so much that none could follow.
    const std::array lines{&m_requests, &m_longWriters, &m_readers, &m_largeReaders};
    const auto beginNextPass = qScopeGuard([&] {
        for (Line* line : lines)
            line->m_usedNanoseconds = 0;
    });
    bool hasAnybodyHadTurn = false;
    for (Line* line : lines) {
        // Whoever comes back meanwhile waits for the next pass.
        for (size_t count = line->m_queue.size(); count > 0; --count) {
            const auto next = nextOf(line);
            if (next == line->m_queue.end())
                break;
            hasAnybodyHadTurn = true;
            takeOut(line, next);
        }
    }
    // What lets the next large reader begin is the encoding of an answer, on another thread.
    if (std::ranges::all_of(lines, [](const Line* line) { return line->m_queue.empty(); }))
        m_nextPass.stop();
    else
        wakeUp(/*pauseMs=*/hasAnybodyHadTurn ? 0 : 1);
}

void LongWorkScheduler::takeOut(Line* line, Queue::iterator next)
{
    const Waiting waiting = std::move(next->second);
    line->m_queue.erase(next);
    take(waiting, line);
}

// One turn can begin another, whose time counts only for that.
void LongWorkScheduler::take(const Waiting& next, Line* line)
{
    // Before the timer of the commit, so that whoever waits shares it.
    if (!m_nextPass.isActive())
        wakeUp();

    QElapsedTimer timer;
    timer.start();
    const qint64 writtenBefore = m_commitQueue->writtenSize();
    const qint64 innerBefore = std::exchange(m_innerNanoseconds, 0);
    const auto evenIfItThrows = qScopeGuard([&] {
        const qint64 writtenSize = std::max<qint64>(m_commitQueue->writtenSize() - writtenBefore, 0);
        const qint64 all = timer.nsecsElapsed() + writtenSize * NanosecondsOfCommitPerByte;
        const qint64 own = all - m_innerNanoseconds;
        m_innerNanoseconds = innerBefore + all;
        line->m_usedNanoseconds += own;
        if (next.m_account)
            next.m_account->charge(own);
    });
    const qint64 leftNanoseconds = std::max<qint64>(line->m_nanosecondsOfPass - line->m_usedNanoseconds, 0);
    next.m_turn(QDeadlineTimer(std::chrono::nanoseconds(leftNanoseconds)));
}
