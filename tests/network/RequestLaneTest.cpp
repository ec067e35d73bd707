#include "network/impl/RequestLane.h"

#include "support/Test.h"
#include "support/Wait.h"

TEST(RequestLane, restsAfterWorkAsideUntilItsAnswerIsEncoded)
{
    Mailbox mailbox;
    bool isOnBreak = false;
    const auto lane = std::make_shared<RequestLane>(&mailbox, [&] { isOnBreak = true; });
    lane->beginWorkAside();
    lane->endWorkAside();

    int doneCount = 0;
    for (int i = 0; i < 2; ++i)
        lane->post([&] { ++doneCount; });
    ASSERT_TRUE(waitUntil([&] { return isOnBreak || doneCount == 2; }));
    runPendingEvents();
    EXPECT_EQ(doneCount, 1);

    lane->endBreak();
    EXPECT_TRUE(waitUntil([&] { return doneCount == 2; }));
}
