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

TEST(RequestLane, doesWhatNobodyWaitsForBeforeTheNextTaskOfAnyLane)
{
    Mailbox mailbox;
    QString order;
    const auto quiet = std::make_shared<RequestLane>(&mailbox, [] {});
    const auto other = std::make_shared<RequestLane>(&mailbox, [] {});

    quiet->postUnhurried([&] { order += "a "; });
    quiet->postUnhurried([&] { order += "b "; });
    runPendingEvents();
    EXPECT_EQ(order, "");

    // The lane that waits so is woken by its own next task, too.
    quiet->post([&] { order += "c "; });
    EXPECT_TRUE(waitUntil([&] { return order == "a b c "; })) << order.toStdString();

    quiet->postUnhurried([&] { order += "d "; });
    other->post([&] { order += "e "; });
    EXPECT_TRUE(waitUntil([&] { return order == "a b c d e "; })) << order.toStdString();
}
