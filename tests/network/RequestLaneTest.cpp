/*
 * Runs several lanes over one mailbox and one scheduler and reads from a string or a counter in
 * which order their tasks were done. Tasks are posted first and run only when a test lets events
 * be processed, by runPendingEvents or waitUntil. Long work is imitated by sleeping in the task.
 */
#include "network/impl/RequestLane.h"

#include "common/CommitQueue.h"
#include "support/Test.h"
#include "support/Wait.h"

#include <QThread>

namespace {

struct RequestLaneTest : testing::Test
{
    std::shared_ptr<RequestLane> makeLane(Mailbox::Task onBreak = [] {})
    {
        return std::make_shared<RequestLane>(&m_mailbox, &m_turns, std::move(onBreak));
    }

    // Declared before the scheduler, which is built with its address and so has to be destroyed
    // first.
    CommitQueue m_commitQueue;
    LongWorkScheduler m_turns{&m_commitQueue};
    Mailbox m_mailbox;
};

} // namespace

TEST_F(RequestLaneTest, restsAfterWorkAsideUntilItsAnswerIsEncoded)
{
    bool isOnBreak = false;
    const auto lane = makeLane([&] { isOnBreak = true; });
    lane->beginWorkAside();
    lane->endWorkAside();

    int doneCount = 0;
    for (int i = 0; i < 2; ++i)
        lane->post([&] { ++doneCount; });
    // Also ends when both tasks have run, so that a lane without a break fails at the count below
    // and not by a timeout.
    ASSERT_TRUE(waitUntil([&] { return isOnBreak || doneCount == 2; }));
    // Gives the second task its chance to run too early.
    runPendingEvents();
    EXPECT_EQ(doneCount, 1);

    lane->endBreak();
    EXPECT_TRUE(waitUntil([&] { return doneCount == 2; }));
}

TEST_F(RequestLaneTest, doesWhatNobodyWaitsForBeforeTheNextTaskOfAnyLane)
{
    QString order;
    const auto quiet = makeLane();
    const auto other = makeLane();

    quiet->postUnhurried([&] { order += "a "; });
    quiet->postUnhurried([&] { order += "b "; });
    runPendingEvents();
    EXPECT_EQ(order, "");

    // The lane that waits so is woken by its own next task, too.
    quiet->post([&] { order += "c "; });
    EXPECT_TRUE(waitUntil([&] { return order == "a b c "; })) << order.toStdString();

    // Posted to a lane that has nothing else to do, "d" is brought on by the task of the other
    // lane and still comes before it.
    quiet->postUnhurried([&] { order += "d "; });
    other->post([&] { order += "e "; });
    EXPECT_TRUE(waitUntil([&] { return order == "a b c d e "; })) << order.toStdString();
}

// Whoever has had much done waits for the others. He too has his turn, and his tasks keep their order.
TEST_F(RequestLaneTest, letsThoseWhoAskForLittlePassThoseWhoAskForMuch)
{
    // The three lanes share one account, so what one of them uses up counts against the others
    // too.
    const LongWorkScheduler::Account account = m_turns.accountOf(1);
    QString order;
    QList<std::shared_ptr<RequestLane>> hisLanes;
    for (int i = 0; i < 3; ++i) {
        const auto lane = makeLane([&order] { order += "break "; });
        lane->setAccount(account);
        lane->post([&] {
            QThread::msleep(LongWorkScheduler::WritingMs);
            order += "much ";
        });
        lane->post([&] { order += "next "; });
        hisLanes.append(lane);
    }
    runPendingEvents();
    makeLane()->post([&] { order += "little "; });
    EXPECT_TRUE(waitUntil([&] { return order.count("much") == 3; }));
    // The first "much" may have run before "little" was posted, so it is enough that "little"
    // passes the last one.
    EXPECT_LT(order.indexOf("little"), order.lastIndexOf("much")) << order.toStdString();

    // A lane on its break would hold back its "next" until this call.
    for (const auto& lane : hisLanes)
        lane->endBreak();
    EXPECT_TRUE(waitUntil([&] { return order.count("next") == 3; })) << order.toStdString();
}

// A large request has had its turn in the lane, and then waits for one of the account.
TEST_F(RequestLaneTest, letsNothingOvertakeWhatGoesPastIt)
{
    QString order;
    const auto client = makeLane();
    QList<std::shared_ptr<RequestLane>> others;
    for (int i = 0; i < 3; ++i) {
        others.append(makeLane());
        others.last()->post([&, i] {
            QThread::msleep(LongWorkScheduler::WritingMs + 5);
            // The second of the three long tasks posts "next" to the client's lane, at a time when
            // "large" may still wait for its turn.
            if (i == 1)
                client->post([&] { order += "next "; });
        });
    }
    client->postPastTheLane([&] { order += "large "; });
    // "large " has 6 characters and "next " has 5, so at 11 both have run, in whichever order.
    ASSERT_TRUE(waitUntil([&] { return order.size() == 11; })) << order.toStdString();
    EXPECT_EQ(order, "large next ");
}
