/*
 * Checks random bytes, passwords and decisions by drawing often enough that a sound generator
 * practically cannot fail the limits.
 */
#include "common/RandomUtil.h"

#include "support/Test.h"

#include <QRandomGenerator>
#include <QSet>

TEST(RandomUtil, everyByteIsRandom)
{
    EXPECT_EQ(RandomUtil::randomByteArray(0), "");
    EXPECT_EQ(RandomUtil::randomByteArray(-1), "");

    // One set for each position, so a byte that is never filled is noticed even if the others
    // vary. 200 draws give about 139 different values on average, far above the limit of 80.
    QSet<char> seenAt[7];
    for (int round = 0; round < 200; ++round) {
        const QByteArray bytes = RandomUtil::randomByteArray(7);
        ASSERT_EQ(bytes.size(), 7);
        for (int i = 0; i < 7; ++i)
            seenAt[i].insert(bytes[i]);
    }
    for (const QSet<char>& seen : seenAt)
        EXPECT_GT(seen.size(), 80);
}

TEST(RandomUtil, nothingComesFromThePredictableGenerator)
{
    // Copies the state of Qt's global generator; drawing even one number from it would make the
    // comparison below fail.
    const QRandomGenerator before = *QRandomGenerator::global();
    RandomUtil::randomByteArray(32);
    RandomUtil::randomPassword(8);
    RandomUtil::randomDecision(0.5);
    EXPECT_TRUE(before == *QRandomGenerator::global());
}

TEST(RandomUtil, passwordsBeginWithALetterAndHaveNoLookAlikes)
{
    EXPECT_EQ(RandomUtil::randomPassword(-1), "");

    QSet<QChar> seen;
    for (int round = 0; round < 1000; ++round) {
        const QString password = RandomUtil::randomPassword(8);
        ASSERT_EQ(password.size(), 8);
        ASSERT_TRUE(password[0].isLetter());
        seen.unite({password.begin(), password.end()});
    }
    // The alphabet lacks l, I, L, O, 0 and 1. The 8000 characters drawn give each of the 56 others
    // more than a hundred chances on average, so the seen set must match it exactly.
    const QString alphabet = "abcdefghijkmnopqrstuvwxyzABCDEFGHJKMNPQRSTUVWXYZ23456789";
    EXPECT_TRUE(seen == QSet<QChar>(alphabet.begin(), alphabet.end()));
}

TEST(RandomUtil, decisionsFollowTheirProbability)
{
    const auto countOf2000 = [](double probability) {
        int count = 0;
        for (int round = 0; round < 2000; ++round)
            count += RandomUtil::randomDecision(probability);
        return count;
    };
    EXPECT_EQ(countOf2000(1), 2000);
    EXPECT_EQ(countOf2000(0), 0);
    EXPECT_EQ(countOf2000(qQNaN()), 0);
    // The standard deviation is about 19, so a tolerance of 150 is more than seven times that.
    EXPECT_NEAR(countOf2000(0.25), 500, 150);
}
