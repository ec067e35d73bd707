#include "network/impl/RequestLane.h"

#include "support/Test.h"
#include "support/Wait.h"

#include <QThread>

namespace {

struct RequestLanes : testing::Test
{
    // It has no break to speak of, whatever the machine's load makes of its tasks.
    std::shared_ptr<RequestLane>& addLane()
    {
        std::shared_ptr<RequestLane>& lane = lanes.emplace_back();
        return lane = std::make_shared<RequestLane>(&mailbox, [&lane] { lane->endBreak(); });
    }

    void post(const std::shared_ptr<RequestLane>& lane, const QString& letters)
    {
        for (const QChar letter : letters)
            lane->post([this, letter] { order += letter; });
    }

    Mailbox mailbox;
    std::deque<std::shared_ptr<RequestLane>> lanes;
    QString order;
};

TEST_F(RequestLanes, letALatecomerPassAFlood)
{
    post(addLane(), "abcdef");
    post(addLane(), "X");

    ASSERT_TRUE(waitUntil([&] { return order.size() == 7; }));
    EXPECT_EQ(order, "aXbcdef");
}

TEST_F(RequestLanes, goOnBehindATaskThatThrows)
{
    const auto lane = addLane();
    lane->post([] { throw std::runtime_error("database"); });
    post(lane, "ab");

    EXPECT_THROW(runPendingEvents(), std::runtime_error);
    EXPECT_TRUE(waitUntil([&] { return order == "ab"; }));
}

TEST_F(RequestLanes, restAfterLongWorkUntilTheBreakIsEnded)
{
    const auto lane = std::make_shared<RequestLane>(&mailbox, [&] { order += '-'; });
    lane->post([] { QThread::msleep(6); });
    post(lane, "a");
    runPendingEvents();
    post(lane, "b");
    runPendingEvents();
    EXPECT_EQ(order, "-");

    lane->endBreak();
    EXPECT_TRUE(waitUntil([&] { return order.startsWith("-a"); }));
}

} // namespace
