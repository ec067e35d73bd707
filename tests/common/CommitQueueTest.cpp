/*
 * Checks that tasks queued during a transaction wait for its end, run in the order they were
 * added, and are swapped for their loss handlers when a rollback covers them. The fixture writes
 * each event to one string, so a single comparison proves both what ran and when.
 */
#include "common/CommitQueue.h"

#include "common/DataLayerException.h"
#include "support/LogCapture.h"
#include "support/Test.h"

namespace {

// What has run is a text: a small letter for a task, a capital for its `ifLost`, "!" for the signal.
class Commits : public testing::Test
{
protected:
    Commits()
    {
        QObject::connect(&m_queue, &CommitQueue::writesLost, [this] { m_ran += '!'; });
    }

    void add(
        QChar name, const CommitQueue::Task& more = [] {})
    {
        const auto task = [this, name, more] {
            m_ran += name;
            more();
        };
        m_queue.afterCommit(&m_queue, task, [this, name] { m_ran += name.toUpper(); });
    }

    CommitQueue m_queue;
    QString m_ran;
};

TEST_F(Commits, holdTasksOnlyWhileATransactionIsOpen)
{
    add('a');
    m_queue.onTransactionBegun();
    // When b runs the transaction is over, so c runs at once inside it and comes before d, which
    // was queued earlier.
    add('b', [&] { add('c'); });
    {
        const QObject gone;
        // The context object dies before the transaction ends, so its task must be dropped.
        m_queue.afterCommit(&gone, [&] { m_ran += '?'; });
    }
    add('d');
    EXPECT_EQ(m_ran, "a");
    m_queue.onTransactionEnded();
    EXPECT_EQ(m_ran, "abcd");
}

TEST_F(Commits, loseWhatFollowsAMarkAndKeepTheOrder)
{
    m_queue.onTransactionBegun();
    add('a');
    const CommitQueue::Mark mark = m_queue.mark();
    add('b');
    m_queue.inOrder(&m_queue, [&] { m_ran += 'c'; });
    // The signal comes at once, but b was added after the mark and its loss handler waits for its
    // place in the queue. A task given to inOrder() runs whether or not the rollback covers it.
    m_queue.onRolledBack(mark);
    add('d');
    m_queue.onTransactionEnded();
    EXPECT_EQ(m_ran, "!aBcd");
}

TEST_F(Commits, letNoLaterLossReachWhatIsCommitted)
{
    m_queue.onTransactionBegun();
    // This task opens a second transaction while b, already committed, is still queued. So b has
    // to wait, and the rollback below may turn c into a loss but not b.
    add('a', [&] {
        m_queue.onTransactionBegun();
        add('c');
    });
    add('b');
    m_queue.onTransactionEnded();
    EXPECT_EQ(m_ran, "a");

    m_queue.onRolledBack();
    m_queue.onTransactionEnded();
    EXPECT_EQ(m_ran, "a!bC");
}

TEST_F(Commits, goOnAfterATaskThatFails)
{
    LogCapture log;
    m_queue.onTransactionBegun();
    // The failure is logged and reported as lost writes, and b still gets its turn.
    add('a', [] { throw DataLayerException("here", "out of luck"); });
    add('b');
    m_queue.onTransactionEnded();
    EXPECT_EQ(m_ran, "a!b");
    EXPECT_TRUE(log.contains("out of luck"));
}

} // namespace
