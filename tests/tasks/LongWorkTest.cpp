#include "common/CommitQueue.h"
#include "common/DataLayerException.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "tasks/SharedPreparation.h"

#include <QThread>
#include <QTimer>

namespace {

using Pace = LongWorkRun::Pace;
using Requester = LongWorkRun::Requester;

struct LongWorkTest : testing::Test
{
    // Each step writes, and takes a slice of its own.
    LongWork<> writeSteps(QString name, int count)
    {
        for (int i = 0; i < count; ++i) {
            m_commitQueue.onTransactionBegun();
            m_steps.append(name);
            co_await nextTurn();
        }
        m_steps.append(name.toUpper());
    }

    bool endsWith(const QString& step)
    {
        return waitUntil([&] { return m_steps.endsWith(step); });
    }

    CommitQueue m_commitQueue;
    LongWorkScheduler m_scheduler{&m_commitQueue};
    QStringList m_steps;
};

LongWork<int> sumUpTo(int last)
{
    int sum = 0;
    for (int i = 1; i <= last; ++i) {
        sum += i;
        co_await giveWay();
    }
    co_return sum;
}

} // namespace

TEST_F(LongWorkTest, goesOnWhenItsWritesAreCommittedAndOthersHaveHadTheirTurn)
{
    m_scheduler.start(writeSteps("a", 2), {});
    m_scheduler.start(writeSteps("b", 1), {});
    runPendingEvents();
    EXPECT_EQ(m_steps, (QStringList{"a", "b"}));

    m_commitQueue.onTransactionEnded();
    ASSERT_TRUE(endsWith("B"));
    EXPECT_EQ(m_steps, (QStringList{"a", "b", "a", "B"}));

    m_commitQueue.onTransactionEnded();
    EXPECT_TRUE(endsWith("A"));
}

// Functions that end at once must not fill the stack either.
TEST_F(LongWorkTest, awaitsTheResultsOfFunctions)
{
    const auto work = [](qint64* total) -> LongWork<> {
        for (int i = 0; i < 100'000; ++i) {
            LongWork<int> summing = sumUpTo(3);
            *total += co_await summing;
        }
    };
    qint64 total = 0;
    m_scheduler.start(work(&total), {.m_pace = Pace::Reading});
    EXPECT_TRUE(waitUntil([&] { return total == 600'000; }));
}

TEST_F(LongWorkTest, hasASliceForTheStepsOfALoop)
{
    const auto work = [](int* stepCount) -> LongWork<> {
        while (!co_await giveWay()) {
            ++*stepCount;
            QThread::msleep(1);
        }
    };
    int stepCount = 0;
    m_scheduler.start(work(&stepCount), {.m_pace = Pace::Reading});
    EXPECT_GE(stepCount, 1);
    EXPECT_LE(stepCount, LongWorkScheduler::ReadingMs);
}

TEST_F(LongWorkTest, endsWhereItMayNotGoOn)
{
    const auto tidyUp = std::make_shared<bool>();
    const auto work = [](QStringList* steps, std::shared_ptr<bool>) -> LongWork<> {
        steps->append("begun");
        co_await nextTurn();
        steps->append("gone on");
    };
    m_scheduler.start(work(&m_steps, tidyUp), {.m_pace = Pace::Reading, .m_mayGoOn = [] { return false; }});
    EXPECT_TRUE(waitUntil([&] { return tidyUp.use_count() == 1; }));
    EXPECT_EQ(m_steps, (QStringList{"begun"}));
}

TEST_F(LongWorkTest, learnsThatItsWritesAreLost)
{
    const auto work = [](CommitQueue* commitQueue, long_work::Wait wait, QStringList* steps) -> LongWork<> {
        try {
            commitQueue->onTransactionBegun();
            co_await wait;
        } catch (const DataLayerException&) {
            steps->append("lost");
        }
        co_await pauseFor(1);
        steps->append("again");
    };
    for (const long_work::Wait& wait : {committed(), nextTurn(), pauseFor(1)}) {
        m_steps.clear();
        m_scheduler.start(work(&m_commitQueue, wait, &m_steps), {});
        m_commitQueue.onRolledBack();
        m_commitQueue.onTransactionEnded();
        ASSERT_TRUE(endsWith("again"));
        EXPECT_EQ(m_steps, (QStringList{"lost", "again"}));
    }
}

TEST_F(LongWorkTest, waitsForWhatOthersFindOut)
{
    std::function<void(const QByteArray&)> receive;
    const auto work = [](std::function<void(const QByteArray&)>* keep, QStringList* steps) -> LongWork<> {
        auto early = answerOf<QByteArray>([](const auto& answer) { answer("early"); });
        steps->append(co_await early);
        auto late = answerOf<QByteArray>([=](const auto& answer) { *keep = answer; });
        steps->append(co_await late);
        co_await nextTurn();
        auto threadName = onPool([] { return QString("pool"); });
        steps->append(co_await threadName);
        auto never = answerOf<QByteArray>([](const auto&) {});
        steps->append(co_await never);
    };
    QList<Requester> holds;
    const std::shared_ptr<void> hold(nullptr, [](void*) {});
    m_scheduler.start(work(&receive, &m_steps),
                      {.m_pace = Pace::Reading, .m_holdBack = [&](Requester requester) {
                           holds.append(requester);
                           return hold;
                       }});
    EXPECT_EQ(m_steps, (QStringList{"early"}));
    receive("late");
    ASSERT_TRUE(endsWith("pool"));
    EXPECT_EQ(holds, (QList{Requester::Waits, Requester::GoesOn, Requester::Waits}));

    receive = nullptr;
    EXPECT_TRUE(waitUntil([&] { return hold.use_count() == 1; }));
    EXPECT_EQ(m_steps, (QStringList{"early", "late", "pool"}));
}

TEST_F(LongWorkTest, mayBeWokenWhenItsSchedulerHasGone)
{
    std::function<void(const int&)> receive;
    const auto work = [](std::function<void(const int&)>* keep, QStringList* steps) -> LongWork<> {
        auto number = answerOf<int>([=](const auto& answer) { *keep = answer; });
        co_await number;
        steps->append("gone on");
    };
    auto scheduler = std::make_unique<LongWorkScheduler>(&m_commitQueue);
    scheduler->start(work(&receive, &m_steps), {});
    scheduler.reset();
    receive(1);
    runPendingEvents();
    EXPECT_EQ(m_steps, QStringList());
}

TEST_F(LongWorkTest, isPreparedEvenIfOthersLoseTheirWritesMeanwhile)
{
    int partCount = 0;
    const auto preparePart = [&] {
        if (++partCount == 3) {
            m_commitQueue.onTransactionBegun();
            QTimer::singleShot(0, &m_scheduler, [&] {
                m_commitQueue.onRolledBack();
                m_commitQueue.onTransactionEnded();
            });
            QThread::msleep(LongWorkScheduler::ReadingMs + 1); // so that it comes before the next part
        }
        return partCount > 3;
    };
    const auto work = [](SharedPreparation* preparation, QStringList* steps) -> LongWork<> {
        LongWork<> waiting = preparation->wait();
        try {
            co_await waiting;
            steps->append("ready");
        } catch (const DataLayerException&) {
            steps->append("failed");
        }
    };
    SharedPreparation preparation(&m_scheduler, preparePart);
    m_scheduler.start(work(&preparation, &m_steps), {.m_pace = Pace::Reading});
    ASSERT_TRUE(waitUntil([&] { return !m_steps.isEmpty(); }));
    EXPECT_EQ(m_steps, QStringList{"ready"});
}

TEST_F(LongWorkTest, readsOnHoweverManyNewcomersPassBy)
{
    const auto newcomer = []() -> LongWork<> {
        QThread::msleep(LongWorkScheduler::ReadingMs + 1);
        co_return;
    };
    const auto page = [](int* steps) -> LongWork<> {
        for (int i = 0; i < 5; ++i) {
            ++*steps;
            co_await nextTurn();
        }
    };
    qint64 userId = 1;
    QTimer newcomers;
    newcomers.callOnTimeout([&] {
        ++userId;
        m_scheduler.start(newcomer(), {.m_pace = Pace::Reading, .m_account = m_scheduler.accountOf(userId)});
    });
    newcomers.start(0);
    int steps = 0;
    m_scheduler.start(newcomer(), {.m_pace = Pace::Reading, .m_account = m_scheduler.accountOf(0)});
    m_scheduler.start(page(&steps), {.m_pace = Pace::Reading, .m_account = m_scheduler.accountOf(1)});
    EXPECT_TRUE(waitUntil([&] { return steps == 5; }));
}

// There are so many of them that they always have something left to read.
TEST_F(LongWorkTest, readsMuchHoweverManyReadALittle)
{
    const auto reader = [](bool readsMuch, int* stepCount) -> LongWork<> {
        if (readsMuch)
            co_await memoryForMuch();
        for (;;) {
            QThread::msleep(1);
            ++*stepCount;
            co_await nextTurn();
        }
    };
    int others = 0;
    int steps = 0;
    for (int userId = 1; userId <= 50; ++userId) {
        m_scheduler.start(reader(userId == 1, userId == 1 ? &steps : &others),
                          {.m_pace = Pace::Reading, .m_account = m_scheduler.accountOf(userId)});
    }
    EXPECT_TRUE(waitUntil([&] { return steps >= 5; }));
}

// Each writes so much that the pass is over for whoever comes next.
TEST_F(LongWorkTest, sharesEachPassWithTheRequestsHoweverMuchBothWrite)
{
    const auto writeMuch = [this] {
        if (!m_commitQueue.isTransactionOpen()) {
            m_commitQueue.onTransactionBegun();
            QTimer::singleShot(0, &m_commitQueue, [this] { m_commitQueue.onTransactionEnded(); });
        }
        m_commitQueue.onWritten(5'000'000);
    };
    const auto longWork = [](auto write, int* sliceCount) -> LongWork<> {
        for (;; ++*sliceCount) {
            write();
            co_await nextTurn();
        }
    };
    int sliceCount = 0;
    m_scheduler.start(longWork(writeMuch, &sliceCount), {.m_account = m_scheduler.accountOf(1)});

    int requestCount = 0;
    std::function<void()> askAgainAndAgain = [&] {
        m_scheduler.takeTurn(m_scheduler.accountOf(2), [&](QDeadlineTimer) {
            ++requestCount;
            writeMuch();
            askAgainAndAgain();
        });
    };
    askAgainAndAgain();
    EXPECT_TRUE(waitUntil([&] { return sliceCount >= 5 && requestCount >= 5; }));
}

TEST_F(LongWorkTest, countsWhatSomebodyWritesAsHisTime)
{
    const auto account = m_scheduler.accountOf(1);
    m_scheduler.takeTurn(account, [this](QDeadlineTimer) {
        m_commitQueue.onTransactionBegun();
        m_commitQueue.onWritten(7'000'000);
    });
    EXPECT_TRUE(account->isInDebt());
}

// All of this comes at the same moment, when nobody has any debts yet.
TEST_F(LongWorkTest, givesTurnsFirstToWhoeverAsksForLeast)
{
    const auto send = [&](const QString& name, const LongWorkScheduler::Account& account, int ms, int count) {
        for (int i = 0; i < count; ++i) {
            m_scheduler.takeTurn(account, [=, this](QDeadlineTimer) {
                QThread::msleep(ms);
                m_steps.append(name);
            });
        }
    };
    const auto light = m_scheduler.accountOf(1);
    for (int i = 0; i < 200; ++i)
        light->charge(10'000);
    send("greedy", m_scheduler.accountOf(2), LongWorkScheduler::WritingMs, 9);
    send("once", m_scheduler.accountOf(3), LongWorkScheduler::WritingMs, 1);
    send("light", light, 0, 1);
    ASSERT_TRUE(waitUntil([&] { return m_steps.size() == 11; }));
    EXPECT_LE(m_steps.indexOf("light"), 1);
    EXPECT_LE(m_steps.indexOf("once"), 3);
}

TEST_F(LongWorkTest, readsFirstForWhoeverAsksForLeast)
{
    const auto reader = [](QString name, QStringList* steps) -> LongWork<> {
        QThread::msleep(LongWorkScheduler::ReadingMs + 1);
        steps->append(name);
        co_return;
    };
    const auto light = m_scheduler.accountOf(1);
    for (int i = 0; i < 200; ++i)
        light->charge(10'000);
    for (int userId = 2; userId <= 9; ++userId)
        m_scheduler.start(reader("newcomer", &m_steps),
                          {.m_pace = Pace::Reading, .m_account = m_scheduler.accountOf(userId)});
    m_scheduler.start(reader("light", &m_steps), {.m_pace = Pace::Reading, .m_account = light});
    ASSERT_TRUE(waitUntil([&] { return m_steps.size() == 9; }));
    EXPECT_LE(m_steps.indexOf("light"), 1);
}

TEST_F(LongWorkTest, readsMuchForFewAtATime)
{
    QList<std::shared_ptr<const void>> answers;
    int begunCount = 0;
    const auto reader = [](int* begunCount, auto* answers) -> LongWork<> {
        co_await memoryForMuch();
        ++*begunCount;
        const LongWorkRun* run = co_await thisRun();
        answers->append(run->placeInMemory());
    };
    for (int userId = 1; userId <= 2 * LongWorkScheduler::MaxLargeReaders; ++userId) {
        m_scheduler.start(reader(&begunCount, &answers),
                          {.m_pace = Pace::Reading, .m_account = m_scheduler.accountOf(userId)});
    }
    ASSERT_TRUE(waitUntil([&] { return begunCount == LongWorkScheduler::MaxLargeReaders; }));
    runPendingEvents();
    EXPECT_EQ(begunCount, LongWorkScheduler::MaxLargeReaders);
    answers.removeFirst();
    EXPECT_TRUE(waitUntil([&] { return begunCount == LongWorkScheduler::MaxLargeReaders + 1; }));
}
