#include "server/media/SvcVideoQualityManager.h"
#include "support/Test.h"

#include <QStringList>

namespace {

struct VideoQuality : testing::Test
{
    // The layers that the receiver gets of a frame; -1 if it is withheld.
    int offer(const char* sender, int layersCount = 3)
    {
        const auto admission = manager.admitFrame(sender, layersCount, nowMs);
        if (admission)
            lastEventId = admission->m_frameEventId;
        return admission ? int(admission->m_layersCount) : -1;
    }

    // Each sender sends a frame every 40 ms, which the receiver confirms at once, by a clock that makes the
    // given step meanwhile. Gives the layers of the last frames: "3 2".
    std::string streamUntil(qint64 endMs, int clientStepMs, std::vector<const char*> senders = {"ann"})
    {
        QStringList layers;
        while (nowMs < endMs) {
            nowMs += 40;
            clientMs += clientStepMs;
            layers.clear();
            for (const char* sender : senders) {
                layers += QString::number(offer(sender));
                manager.onVideoFrameConfirmation(lastEventId, clientMs, nowMs);
            }
        }
        return layers.join(' ').toStdString();
    }

    void fillPendingList()
    {
        for (int i = 0; i < 40; ++i)
            ASSERT_NE(offer("ann"), -1);
    }

    qint64 nowMs = 0;
    qint64 clientMs = 1'700'000'000'000;
    qint64 lastEventId = 0;
    SvcVideoQualityManager manager{nowMs};
};

TEST_F(VideoQuality, fallsFromTheRichestStreamAndRisesFromThePoorest)
{
    const std::vector senders{"ann", "bob"};
    EXPECT_EQ(streamUntil(2480, 44, senders), "3 3");
    EXPECT_EQ(streamUntil(2600, 44, senders), "2 3");
    EXPECT_EQ(streamUntil(5000, 44, senders), "2 3");
    EXPECT_EQ(streamUntil(5200, 44, senders), "2 2");
    EXPECT_EQ(streamUntil(7800, 44, senders), "1 2");
    EXPECT_EQ(streamUntil(30'000, 44, senders), "1 1");

    EXPECT_EQ(streamUntil(50'000, 40, senders), "1 1");
    EXPECT_EQ(streamUntil(51'000, 40, senders), "2 1");
    EXPECT_EQ(streamUntil(70'000, 40, senders), "2 1");
    EXPECT_EQ(streamUntil(71'000, 40, senders), "2 2");
    EXPECT_EQ(streamUntil(91'000, 40, senders), "3 2");
    EXPECT_EQ(streamUntil(200'000, 40, senders), "3 3");
}

TEST_F(VideoQuality, bearsALagOfUpToEightPercent)
{
    EXPECT_EQ(streamUntil(30'000, 43), "3");
}

TEST_F(VideoQuality, isJudgedFromTheThirtySecondFrame)
{
    nowMs = 5000;
    EXPECT_EQ(streamUntil(5000 + 32 * 40, 80), "3");
    EXPECT_EQ(offer("ann"), 2);
}

TEST_F(VideoQuality, startsAnewAfterASilence)
{
    EXPECT_EQ(streamUntil(8000, 80), "1");
    nowMs += 10'000;
    EXPECT_EQ(offer("ann"), 1);
    nowMs += 10'001;
    EXPECT_EQ(offer("ann"), 3);
}

TEST_F(VideoQuality, staysWithASendersFewerLayers)
{
    EXPECT_EQ(offer("ann", 5), 3);
    EXPECT_EQ(offer("ann", 2), 2);
    EXPECT_EQ(offer("ann", 3), 2);
    EXPECT_EQ(offer("ann", 0), 0);
    EXPECT_EQ(offer("ann", 3), 1);
}

TEST_F(VideoQuality, withholdsFramesWhileFortyAreUnconfirmed)
{
    nowMs = 2500;
    fillPendingList();
    EXPECT_EQ(offer("ann"), -1);

    manager.onVideoFrameConfirmation(41, clientMs, nowMs);
    EXPECT_EQ(offer("ann"), -1);
    manager.onVideoFrameConfirmation(7, clientMs, nowMs);
    manager.onVideoFrameConfirmation(7, clientMs, nowMs);
    EXPECT_EQ(offer("ann"), 2);
    EXPECT_EQ(lastEventId, 41);
    EXPECT_EQ(offer("ann"), -1);
}

TEST_F(VideoQuality, givesUpEventsThatWereLostWithTheNetwork)
{
    fillPendingList();
    nowMs = 10'000;
    EXPECT_EQ(offer("ann"), -1);
    nowMs = 10'001;
    EXPECT_EQ(offer("ann"), 2);
}

TEST_F(VideoQuality, survivesFramesOfOneMillisecondAndWildClocks)
{
    using Limits = std::numeric_limits<qint64>;
    for (int i = 0; i < 40; ++i) {
        offer("ann");
        manager.onVideoFrameConfirmation(lastEventId, i == 0 ? Limits::min() : Limits::max(), nowMs);
    }
    EXPECT_EQ(streamUntil(5000, 40), "3");
}

} // namespace
