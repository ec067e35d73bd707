#include "common/CommitQueue.h"
#include "tasks/LongWorkScheduler.h"

LongWorkRun::LongWorkRun(LongWorkScheduler* scheduler, LongWork<void> work, Terms terms)
    : m_scheduler(scheduler),
      m_work(std::make_unique<LongWork<void>>(std::move(work))),
      m_terms(std::move(terms)),
      m_next(m_work->m_handle)
{
    m_work->m_handle.promise().m_run = this;
}

LongWorkRun::~LongWorkRun() = default;

bool LongWorkRun::wait(std::coroutine_handle<> next, Until until, int pauseMs)
{
    CommitQueue* commitQueue = m_scheduler->m_commitQueue;
    const bool isTimeLeft = !m_endOfSlice.hasExpired() && (isReading() || !commitQueue->isCommitUrgent());
    m_readsMuch |= until == Until::MemoryIsFree;
    const bool isNeedless = (until == Until::TimeIsNeeded && isTimeLeft)
                            || (until == Until::MemoryIsFree && (!isReading() || m_placeInMemory))
                            || (until == Until::Committed && !commitQueue->isTransactionOpen());
    if (isNeedless)
        return false;

    stopHere(next, isReading() ? Requester::Waits : Requester::GoesOn);
    const auto goOn = [run = shared_from_this()] { run->m_scheduler->add(run); };
    if (until == Until::PauseHasEnded) {
        QTimer::singleShot(pauseMs, m_scheduler, goOn);
    } else if (isReading() && until != Until::Committed) {
        goOn();
    } else {
        commitQueue->afterCommit(m_scheduler, goOn, /*ifLost=*/goOn);
    }
    return true;
}

std::function<void()> LongWorkRun::waitForWakeUp(std::coroutine_handle<> next, Requester requester)
{
    stopHere(next, requester);
    return [run = shared_from_this()] {
        if (run->m_scheduler) // the answer may come when the server is being stopped
            run->m_scheduler->add(run);
    };
}

void LongWorkRun::stopHere(std::coroutine_handle<> next, Requester requester)
{
    m_next = next;
    m_isWaiting = true;
    holdBack(requester);
    // The work may have written in the open transaction, or read what others have written in it.
    m_scheduler->m_commitQueue->afterCommit(m_scheduler, {}, /*ifLost=*/[run = weak_from_this()] {
        if (const auto stillThere = run.lock())
            stillThere->m_areWritesLost = true;
    });
}

void LongWorkRun::checkMayGoOn()
{
    if (std::exchange(m_areWritesLost, false))
        throw WritesLost();
    if (!mayGoOn())
        throw LongWorkStopped();
}

bool LongWorkRun::mayGoOn() const
{
    return !m_terms.m_mayGoOn || m_terms.m_mayGoOn();
}

// Until then the requester waits as well: what he asks after a change must show the change, as far as that is
// made in one slice.
void LongWorkRun::waitToBegin()
{
    stopHere(m_next, Requester::Waits);
}

bool LongWorkRun::needsPlaceInMemory() const
{
    const TimeAccount* account = m_terms.m_account.get();
    return isReading() && account && !m_placeInMemory && (m_readsMuch || account->isInDebt());
}

const std::shared_ptr<const void>& LongWorkRun::takePlaceInMemory()
{
    m_placeInMemory = m_scheduler->m_largeReaderPlaces;
    return m_placeInMemory;
}

void LongWorkRun::takeTurn(QDeadlineTimer endOfSlice)
{
    if (needsPlaceInMemory())
        takePlaceInMemory();
    m_endOfSlice = endOfSlice;
    const bool hasWaited = std::exchange(m_isWaiting, false);
    if (!std::exchange(m_hasBegun, true) && hasWaited) {
        m_areWritesLost = false; // none were its own
        if (!mayGoOn())
            return;
    }

    // One function after the other, since the compiler does not always turn the call of the next into a jump:
    // a loop over functions that end at once would fill the stack.
    while (m_next && !m_isWaiting)
        std::exchange(m_next, nullptr).resume();
    if (m_isWaiting)
        return;
    try {
        m_work->m_handle.promise().rethrowIfFailed();
    } catch (const LongWorkStopped&) {
    } catch (const WritesLost&) {
    }
}

void LongWorkRun::holdBack(Requester requester)
{
    // A hold may point to nothing, and only have something to release.
    const bool isHeld = m_hold.use_count() > 0;
    if (!m_terms.m_holdBack || (isHeld && m_heldAs == requester))
        return;
    m_hold = m_terms.m_holdBack(requester);
    m_heldAs = requester;
}
