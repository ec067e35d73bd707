/*
 * Checks timers that fire together on a common coarse tick instead of each at its exact time. The
 * tests count firings, let a known number of ticks pass and then look at what has or has not
 * fired. They cover stopping, restarting, deleting and throwing during delivery, changes of the
 * system clock, use in a second thread, and the map that orders timers by due time.
 */
#include "common/GreenTimer.h"

#include "common/impl/GreenTimerMap.h"
#include "support/SetClock.h"
#include "support/Test.h"
#include "support/Wait.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QEventLoop>
#include <QThread>

namespace {

constexpr qint64 hourMs = 3'600'000;

// Counts its own firings. The connection is made in the constructor, and Qt calls receivers in the
// order they were connected, so receivers added by a test see a count that already includes the
// current firing.
struct CountingTimer : GreenTimer
{
    CountingTimer()
    {
        connect(this, &GreenTimer::timeout, [this] { ++m_count; });
    }

    int m_count = 0;
};

// A timer with interval 0 is due at each tick, so its count tells how many ticks have passed.
// Waiting for two gives other timers that are due the chance to fire.
void awaitTicks(int count)
{
    CountingTimer everyTick;
    everyTick.start(0);
    ASSERT_TRUE(waitUntil([&] { return everyTick.m_count >= count; }));
}

} // namespace

TEST(GreenTimer, aSingleShotFiresOnceAndNotBeforeItsTime)
{
    CountingTimer timer;
    timer.setSingleShot(true);
    const qint64 startTime = QDateTime::currentMSecsSinceEpoch();
    timer.start(150);
    ASSERT_TRUE(waitUntil([&] { return timer.m_count > 0; }));
    // A timer may be due 25 ms early, so a 150 ms shot has to take more than 125 ms, not 150.
    EXPECT_GT(QDateTime::currentMSecsSinceEpoch() - startTime, 125);
    EXPECT_FALSE(timer.isActive());
    EXPECT_EQ(timer.remainingTime(), -1);
}

TEST(GreenTimer, isDueHalfATickEarlyWhateverIntervalIsSetLater)
{
    GreenTimer timer;
    const qint64 startTime = QDateTime::currentMSecsSinceEpoch();
    timer.start(hourMs);
    // The new interval must not touch the wait already begun: the remaining time stays close to an
    // hour and does not drop to 1 ms.
    timer.setInterval(1);
    const qint64 remaining = timer.remainingTime();
    EXPECT_LE(remaining, hourMs - 25);
    const qint64 passedMs = QDateTime::currentMSecsSinceEpoch() - startTime;
    EXPECT_GE(remaining, hourMs - 25 - passedMs - 1); // two clocks, each with its own milliseconds
}

TEST(GreenTimer, stopAndRestartDropTheOldDueTime)
{
    CountingTimer stopped;
    CountingTimer restarted;
    stopped.start(0);
    restarted.start(0);
    stopped.stop();
    // Added plainly to the current time, this interval would overflow to a due time in the past
    // and the timer would fire at once.
    restarted.start(std::numeric_limits<qint64>::max());
    awaitTicks(2);
    EXPECT_EQ(stopped.m_count + restarted.m_count, 0);
    EXPECT_FALSE(stopped.isActive());
    EXPECT_TRUE(restarted.isActive());
}

TEST(GreenTimer, repeatsUntilItsReceiverStopsIt)
{
    CountingTimer timer;
    QObject::connect(&timer, &GreenTimer::timeout, [&] {
        // The constructor's receiver has already counted this firing, so the timer stops itself
        // during its second one; the ticks awaited below leave room for a third.
        if (timer.m_count == 2)
            timer.stop();
    });
    timer.start();
    awaitTicks(4);
    EXPECT_EQ(timer.m_count, 2);
}

TEST(GreenTimer, oneThatIsDeletedWhileItWaitsItsTurnDoesNotFire)
{
    GreenTimer first;
    auto second = std::make_unique<GreenTimer>();
    QObject::connect(&first, &GreenTimer::timeout, [&] { second.reset(); });
    QObject::connect(second.get(), &GreenTimer::timeout, [] { ADD_FAILURE(); });
    // Due an hour ago, the first timer goes ahead of the second when both are handled in the same
    // tick, and its receiver then deletes the second while that one is waiting.
    first.start(-hourMs);
    second->start(0);
    awaitTicks(2);
    EXPECT_EQ(second, nullptr);
}

TEST(GreenTimer, keepsItsTimeWhenTheClockIsSet)
{
    CountingTimer shortTimer;
    GreenTimer longTimer;
    shortTimer.start(0);
    longTimer.start(hourMs / 2);
    // If due times followed the system clock, setting it back would silence the short timer, and
    // setting it forward would use up the long timer's half hour.
    for (const qint64 offsetMs : {-hourMs, hourMs}) {
        const SetClock clock(offsetMs);
        awaitTicks(2);
        // The count is reset so that the second clock setting needs firings of its own.
        EXPECT_GT(std::exchange(shortTimer.m_count, 0), 0);
        EXPECT_GT(longTimer.remainingTime(), hourMs / 4);
    }
}

TEST(GreenTimer, firesInTheThreadThatStartedIt)
{
    // The main thread has run a timer before the worker starts, so a tick source tied to the first
    // thread that used one would fail here.
    awaitTicks(1);

    QThread* firedIn = nullptr;
    const std::unique_ptr<QThread> worker(QThread::create([&] {
        QEventLoop loop;
        GreenTimer timer;
        QObject::connect(&timer, &GreenTimer::timeout, [&] {
            // Written in the worker and read after wait() has returned, so the two accesses cannot
            // overlap.
            firedIn = QThread::currentThread();
            loop.quit();
        });
        timer.start();
        loop.exec();
    }));
    worker->start();
    worker->wait();
    EXPECT_EQ(firedIn, worker.get());
}

TEST(GreenTimerMap, givesTheEarliestFirstAndAmongEqualsTheLastScheduled)
{
    GreenTimer a, b, c, removed, notYetDue;
    GreenTimerMap map;
    map.reinsert(5, &a);
    // Scheduling a again moves it from 5 to 20, so it is given once and not twice.
    map.reinsert(20, &a);
    map.reinsert(20, &removed);
    map.reinsert(20, &b);
    map.reinsert(10, &c);
    map.reinsert(21, &notYetDue);
    map.remove(&removed);

    // The limit itself is excluded, which leaves the timer at 21 in the map. Of the two at 20, b
    // was scheduled after a and comes first.
    EXPECT_EQ(map.takeByKeyLessThan(21), QList({&c, &b, &a}));
    EXPECT_EQ(map.findKey(&a), std::nullopt);
    EXPECT_EQ(map.findKey(&notYetDue), 21);
}

TEST(GreenTimer, oneWhoseReceiverThrowsTakesNoOtherWithIt)
{
    // Catches around the delivery of each timer event, as the application does.
    struct Catcher : QObject
    {
        bool eventFilter(QObject* receiver, QEvent* event) override
        {
            try {
                // The event is delivered from inside the filter so that an exception lands in this
                // try block. Returning true keeps Qt from delivering the same event a second time.
                return event->type() == QEvent::Timer && receiver->event(event);
            } catch (const std::runtime_error&) {
                return true;
            }
        }
    } catcher;
    qApp->installEventFilter(&catcher);

    CountingTimer timers[3];
    for (CountingTimer& timer : timers) {
        // This receiver throws after the constructor's one has counted, so each timer can reach 1.
        // The three are due together, and the first exception must not cost the others their turn.
        QObject::connect(&timer, &GreenTimer::timeout, [] { throw std::runtime_error("out of luck"); });
        timer.setSingleShot(true);
        timer.start(0);
    }
    EXPECT_TRUE(waitUntil([&] { return std::ranges::count(timers, 1, &CountingTimer::m_count) == 3; }));
}
