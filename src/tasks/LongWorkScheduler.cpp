#include "tasks/LongWorkScheduler.h"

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

void LongWorkScheduler::start(LongWork<void> work, LongWorkRun::Terms terms)
{
    Q_ASSERT(QThread::currentThread() == thread());
    const bool isReading = terms.m_pace == LongWorkRun::Pace::Reading;
    const auto run = std::make_shared<LongWorkRun>(this, std::move(work), std::move(terms));
    if (!isReading)
        run->takeTurn(QDeadlineTimer(WritingMs));
    else if (m_readers.empty() && mayRead())
        read(run);
    else
        run->waitToBegin();
}

void LongWorkScheduler::add(const Run& run, Place place)
{
    auto& queue = run->m_terms.m_pace == LongWorkRun::Pace::Reading ? m_readers : m_writers;
    if (place == Place::First)
        queue.push_front(run);
    else
        queue.push_back(run);
    if (!m_nextPass.isActive())
        m_nextPass.start();
}

// If a work fails, the exception leaves here, and the others go on in the next pass.
void LongWorkScheduler::onPass()
{
    m_readingNanoseconds = 0;
    if (m_readers.empty() && m_writers.empty())
        return m_nextPass.stop();

    // Those who write little share one commit. Nobody has two turns in a pass.
    const QDeadlineTimer endOfWriting(WritingMs);
    for (size_t waiting = m_writers.size(); waiting > 0 && !endOfWriting.hasExpired(); --waiting)
        takeFirst(m_writers)->takeTurn(endOfWriting);
    while (!m_readers.empty() && mayRead())
        read(takeFirst(m_readers));
}

bool LongWorkScheduler::mayRead() const
{
    return m_readingNanoseconds < ReadingMs * 1'000'000;
}

void LongWorkScheduler::read(const Run& run)
{
    QElapsedTimer timer;
    timer.start();
    const auto countTime = qScopeGuard([&] { m_readingNanoseconds += timer.nsecsElapsed(); });
    const auto takeTurn = [&] { run->takeTurn(QDeadlineTimer(ReadingMs)); };
    if (m_readUnderOneLock)
        m_readUnderOneLock(takeTurn);
    else
        takeTurn();
}

LongWorkScheduler::Run LongWorkScheduler::takeFirst(std::deque<Run>& queue)
{
    Run run = std::move(queue.front());
    queue.pop_front();
    return run;
}
