#include "tasks/RunOnPool.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"

#include <QCoreApplication>

#include <stdexcept>

TEST(RunOnPool, worksOnAnotherThreadAndComesBackWithTheResult)
{
    QObject owner;
    std::optional<QThread*> worker;
    runOnPool(&owner, QThread::currentThread, [&](const std::optional<QThread*>& thread) {
        EXPECT_EQ(QThread::currentThread(), owner.thread());
        worker = thread;
    });
    EXPECT_FALSE(worker);
    ASSERT_TRUE(waitUntil([&] { return worker.has_value(); }));
    EXPECT_NE(*worker, owner.thread());
}

TEST(RunOnPool, comesBackWithNothingIfTheWorkThrows)
{
    const LogCapture log;
    QObject owner;
    std::optional<int> result = 1;
    const auto work = []() -> int { throw std::runtime_error("no luck"); };
    runOnPool(&owner, work, [&](const std::optional<int>& r) { result = r; });
    EXPECT_TRUE(waitUntil([&] { return !result; }));
    EXPECT_TRUE(log.contains("no luck"));
}

TEST(RunOnPool, dropsTheWayBackWithItsOwner)
{
    QThreadPool pool;
    auto owner = std::make_unique<QObject>();
    const auto callCount = std::make_shared<int>(0);
    const auto work = [] { return 1; };
    runOnPool(
        owner.get(), work, [callCount](const std::optional<int>&) { ++*callCount; }, &pool);

    owner.reset();
    EXPECT_EQ(callCount.use_count(), 1);
    pool.waitForDone();
    QCoreApplication::processEvents();
    EXPECT_EQ(*callCount, 0);
}
