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
class TimeAccount;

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
        Reading, // all such works share a few milliseconds of each pass of the event loop
        Prompt,  // the same, but the first slice waits for nobody
        Writing, // they share more, but each has one slice in a pass, and waits for its writes in between
    };

    // What becomes of the next messages of the client who has asked for the work, while the result of
    // holdBack lives: they wait, or they are handled, with only a few long works at the same time.
    enum class Requester { Waits, GoesOn };

    struct Terms
    {
        Pace m_pace = Pace::Writing;
        std::function<bool()> m_mayGoOn = {}; // asked after each wait
        std::function<std::shared_ptr<void>(Requester)> m_holdBack = {};
        std::shared_ptr<TimeAccount> m_account = {}; // of whoever has asked for it, if anybody has
    };

    enum class Until { TimeIsNeeded, NextTurn, MemoryIsFree, Committed, PauseHasEnded };

    LongWorkRun(LongWorkScheduler* scheduler, LongWork<void> work, Terms terms);
    ~LongWorkRun();
    Q_DISABLE_COPY_MOVE(LongWorkRun)

    // For the functions themselves. False if there is no need to wait.
    bool wait(std::coroutine_handle<> next, Until until, int pauseMs);
    void goOnWith(std::coroutine_handle<> next) { m_next = next; }
    void checkMayGoOn();

    // Whoever reads much has one of a few places. It is free again with the last copy: whoever hands on what
    // he has read hands on this as well.
    const std::shared_ptr<const void>& placeInMemory() const { return m_placeInMemory; }
    // For one who has read much without a place, as he used to read little. He gets it even if none is free.
    const std::shared_ptr<const void>& takePlaceInMemory();

    // The work waits from now on until the result is called. If that is dropped uncalled, the work ends.
    std::function<void()> waitForWakeUp(std::coroutine_handle<> next, Requester requester);

private:
    friend class LongWorkScheduler;

    void waitToBegin();
    // Goes on until it has to wait, or until all is done.
    void takeTurn(QDeadlineTimer endOfSlice);
    void stopHere(std::coroutine_handle<> next, Requester requester);
    bool isReading() const { return m_terms.m_pace != Pace::Writing; }
    bool mayGoOn() const;
    // What he reads would lie in memory.
    bool needsPlaceInMemory() const;
    void holdBack(Requester requester);

    const QPointer<LongWorkScheduler> m_scheduler;
    const std::unique_ptr<LongWork<void>> m_work;
    const Terms m_terms;
    QDeadlineTimer m_endOfSlice;
    std::coroutine_handle<> m_next;
    bool m_isWaiting = false;
    bool m_hasBegun = false;
    bool m_areWritesLost = false;
    bool m_readsMuch = false;
    Requester m_heldAs = Requester::GoesOn;
    std::shared_ptr<void> m_hold;
    std::shared_ptr<const void> m_placeInMemory;
};
