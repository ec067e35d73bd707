#include "diagnostics/CallStats.h"
#include "diagnostics/EventLoopFreezeLogger.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"

#include <QThread>

using namespace testing;

TEST(EventLoopFreezeLogger, reportsTicksThatAreMoreThanAPeriodLate)
{
    QThread::currentThread()->setObjectName("MainThread");
    LogCapture log;
    EventLoopFreezeLogger logger;
    for (const qint64 now : {0, 150, 350, 551, 901, 400})
        logger.onService(now);
    EXPECT_THAT(log.take(QtWarningMsg), ElementsAre(R"(Freeze for 101 millis in "MainThread")",
                                                    R"(Freeze for 250 millis in "MainThread")"));
}

TEST(EventLoopFreezeLogger, noticesABlockedLoop)
{
    const LogCapture log;
    const EventLoopFreezeLogger logger;
    QThread::msleep(210);
    EXPECT_TRUE(waitUntil([&] { return log.contains("Freeze for"); }));
}

TEST(CallStats, sumsByIdAndPutsTheLargestFirst)
{
    CallStats stats;
    stats.onCallFinished(1, 5);
    stats.onCallFinished(2, 1'500'000);
    stats.onCallFinished(3, 2'700'000);
    stats.onCallFinished(2, 2'600'000);

    const QList<CallCounter> counters = stats.callCountersSortedBySummaryElapsed();
    ASSERT_THAT(counters, ElementsAre(Property(&CallCounter::id, 2), Property(&CallCounter::id, 3),
                                      Property(&CallCounter::id, 1)));
    EXPECT_EQ(counters[0].callCount(), 2);
    EXPECT_EQ(counters[0].summaryMicrosecsElapsed(), 4100);
    EXPECT_EQ(counters[0].summaryMillisecsElapsed(), 4);

    stats.clear();
    stats.onCallFinished(2, 1);
    EXPECT_THAT(stats.callCountersSortedBySummaryElapsed(),
                ElementsAre(Property(&CallCounter::callCount, 1)));
}
