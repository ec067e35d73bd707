/*
 * Drives a mailbox by hand: each call of sendPostedEvents is one delivery pass, so a test can tell
 * what ran in this pass and what was left for the next. The tasks write into a string or raise a
 * counter, from which order and number are read.
 */
#include "network/impl/Mailbox.h"
#include "support/Test.h"
#include "support/Wait.h"

#include <QCoreApplication>

namespace {

TEST(Mailbox, runsFollowUpsAfterTheBatchAndTheirsInTheNextPass)
{
    Mailbox mailbox;
    QString order;
    mailbox.post([&] {
        order += "first ";
        mailbox.postFollowUp([&] {
            order += "follow-up ";
            mailbox.postFollowUp([&] { order += "late"; });
        });
    });
    mailbox.post([&] { order += "second "; });

    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(order, "first second follow-up ");
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(order, "first second follow-up late");
}

TEST(Mailbox, goesOnDeliveringOnlyToACrowdAndOnlyForItsTime)
{
    // Each task posts its successor, up to a hundred in all.
    const auto countOfOnePass = [](int maxDeliveryMs, int crowdSize) {
        Mailbox mailbox(maxDeliveryMs);
        int count = 0;
        Mailbox::Task task = [&] {
            // With a crowd of 10, runs 1 to 90 each post one more, so 10 + 90 = 100 tasks run in
            // all. A crowd of 2 would get there too if the pass went on, but it ends after 2.
            if (++count + crowdSize <= 100)
                mailbox.post(task);
        };
        for (int i = 0; i < crowdSize; ++i)
            mailbox.post(task);
        QCoreApplication::sendPostedEvents();
        return count;
    };
    EXPECT_EQ(countOfOnePass(60'000, 10), 100);
    EXPECT_EQ(countOfOnePass(60'000, 2), 2);
    EXPECT_EQ(countOfOnePass(0, 10), 10);
}

TEST(Mailbox, keepsTheTasksBehindOneThatThrows)
{
    Mailbox mailbox;
    QString order;
    mailbox.post([] { throw std::runtime_error("database"); });
    mailbox.post([&] { order += "second "; });

    EXPECT_THROW(QCoreApplication::sendPostedEvents(), std::runtime_error);
    // Comes in while "second" should still be queued, and must not overtake it.
    mailbox.post([&] { order += "third"; });

    EXPECT_TRUE(waitUntil([&] { return order == "second third"; }));
}

} // namespace
