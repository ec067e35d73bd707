// One long work on its way through the turns of the LongWorkScheduler. Whoever writes such work needs only
// LongWork.h.
#pragma once

#include "common/DataLayerException.h"

#include <QDeadlineTimer>
#include <QPointer>

#include <coroutine>
#include <exception>
#include <functional>
#include <memory>

template<class T>
class LongWork;
class LongWorkScheduler;

// Thrown into a work that may not go on.
struct LongWorkStopped
{
};

// Thrown into a work whose writes have not reached the disk. The reason has been logged.
class WritesLost : public DataLayerException
{
public:
    WritesLost() : DataLayerException("LongWorkRun", "What a long work has written is lost") {}
};

class LongWorkRun : public std::enable_shared_from_this<LongWorkRun>
{
public:
    enum class Pace {
        Reading, // all of them share a few milliseconds of each pass of the event loop
        Writing, // one has a longer slice of a pass, and the next one when its writes are on the disk
    };

    // For whom the work is done. While the result of holdBack lives, his next messages wait, or only those
    // that cost much.
    enum class Requester { Waits, GoesOn };

    struct Terms
    {
        Pace m_pace = Pace::Writing;
        std::function<bool()> m_mayGoOn = {}; // asked after each wait
        std::function<std::shared_ptr<void>(Requester)> m_holdBack = {};
    };

    enum class Until { TimeIsNeeded, NextTurn, Committed, PauseHasEnded };

    LongWorkRun(LongWorkScheduler* scheduler, LongWork<void> work, Terms terms);
    ~LongWorkRun();
    Q_DISABLE_COPY_MOVE(LongWorkRun)

    // For the functions themselves. False if there is no need to wait.
    bool wait(std::coroutine_handle<> next, Until until, int pauseMs);
    void goOnWith(std::coroutine_handle<> next) { m_next = next; }
    void checkMayGoOn();

    // For an answer from elsewhere: from now on the work waits for the wake-up, which may come at once, or
    // never if the work ends before.
    std::function<void()> waitForWakeUp(std::coroutine_handle<> next, Requester requester);

private:
    friend class LongWorkScheduler;

    void waitToBegin();
    // Goes on until it has to wait, or until all is done.
    void takeTurn(QDeadlineTimer endOfSlice);
    bool mayGoOn() const;
    void holdBack(Requester requester);

    const QPointer<LongWorkScheduler> m_scheduler;
    const std::unique_ptr<LongWork<void>> m_work;
    const Terms m_terms;
    QDeadlineTimer m_endOfSlice;
    std::coroutine_handle<> m_next;
    bool m_isWaiting = false;
    bool m_hasWaitedToBegin = false;
    bool m_areWritesLost = false;
    Requester m_heldAs = Requester::GoesOn;
    std::shared_ptr<void> m_hold;
};
