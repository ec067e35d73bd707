/*
 * Checks how round trip times become a latency, a jitter and a grade from 5, the best, down to 1.
 * The latency is the mean of the times, and the jitter is the mean distance between neighbours;
 * the score draws its grade from both.
 */
#include "model/health/PingStats.h"
#include "support/Test.h"

using Times = QList<qint16>;

TEST(PingScore, losesAGradeWithEachStep)
{
    // A full step of 100 costs one grade: 399 holds three steps, so 5 - 3 = 2. The grade stays
    // within 1 and 5, even for negative or huge values.
    const std::pair<int, int> grades[] = {{-5, 5}, {99, 5}, {100, 4}, {399, 2}, {400, 1}, {10000, 1}};
    for (const auto& [value, grade] : grades)
        EXPECT_EQ(PingScore::calculateScore(value, 100), grade) << value;

    EXPECT_EQ(PingScore::of(0, 0).connectionQualityScore(), 5);
    EXPECT_EQ(PingScore::of(150, 5).connectionQualityScore(), 4);
    // A jitter of 45 holds the grade down to 3 despite the low latency; with the same jitter, a
    // latency of 450 lowers it to 1.
    EXPECT_EQ(PingScore::of(50, 45).connectionQualityScore(), 3);
    EXPECT_EQ(PingScore::of(450, 45).connectionQualityScore(), 1);
}

TEST(PingStats, truncatesItsMeansTowardZero)
{
    EXPECT_EQ(PingStats().pingScore(), PingScore::of(0, 0));
    EXPECT_EQ(PingStats(Times{80}).pingScore(), PingScore::of(80, 0));
    // The mean 250 / 3 is cut to 83, and the jitter is (50 + 50) / 2. In the next case -5 / 2
    // gives -2, where rounding down would give -3.
    EXPECT_EQ(PingStats(Times{100, 50, 100}).pingScore(), PingScore::of(83, 50));
    EXPECT_EQ(PingStats(Times{-10, 5}).pingScore(), PingScore::of(-2, 15));
}

TEST(PingStats, doesNotTakeTheWildestJitterForTheBest)
{
    // The distance is 65535, which would wrap to -1 in 16 bits and so earn the best grade; the
    // jitter stops at 32767 instead.
    EXPECT_EQ(PingStats(Times{-32768, 32767}).jitterInMillis(), 32767);
}

TEST(PingStats, keepsTheLatest64Times)
{
    PingStats stats(Times(70, 1));
    // The constructor keeps all 70 times; the limit of 64 takes effect on appending.
    EXPECT_EQ(stats.tail(100).size(), 70);
    stats.appendRoundTripTimeInMillis(2);
    stats.appendRoundTripTimeInMillis(3);
    EXPECT_EQ(stats.tail(100).size(), 64);
    EXPECT_EQ(stats.tail(3), Times({1, 2, 3}));
    EXPECT_EQ(stats.tail(0), Times());
    EXPECT_EQ(stats.tail(-1), Times());
    stats.clear();
    EXPECT_EQ(stats.tail(3), Times());
}

TEST(PingStats, printsItsTimesAndScore)
{
    EXPECT_EQ(PingStats(Times{80, 90}).toString(),
              "QString PingStats[m_roundTripTimesInMillis={80,90}, jitterInMillis()=10, "
              "pingScore=QString PingScore[m_latencyInMillis=85, m_jitterInMillis=10]]");
}

TEST(PingTimes, printOneListForEachSession)
{
    PingTimes times;
    times.m_roundTripTimesByUserId.insert(9, {});
    times.m_roundTripTimesByUserId.insert(7, {120});
    // A second insert under 7 adds a list instead of replacing one, and the later list is printed
    // first.
    times.m_roundTripTimesByUserId.insert(7, {80, 90});
    EXPECT_EQ(times.toString(), "QString PingTimes[7={80,90}, 7={120}, 9={}]");
}
