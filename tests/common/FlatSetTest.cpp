/*
 * Checks a sorted set without repeats: its construction, its changes compared with std::set, and
 * its combinations with another set.
 */
#include "common/FlatSet.h"

#include "support/Test.h"

#include <random>
#include <set>

using Ids = FlatSet<qint64>;
using testing::ElementsAre;

TEST(FlatSet, sortsWhatItIsBuiltFromAndDropsRepeats)
{
    EXPECT_THAT(Ids({5, 1, 5, 3, -1}), ElementsAre(-1, 1, 3, 5));
    EXPECT_THAT(Ids({1, 1, 2}), ElementsAre(1, 2));
    EXPECT_TRUE(Ids(QList<qint64>()).isEmpty());
}

TEST(FlatSet, followsAnOrderedSetThroughRandomChangesAndLeavesItsCopiesAlone)
{
    // The fixed seed makes a failure repeatable.
    std::mt19937 random(1);
    std::set<qint64> expected;
    Ids ids;
    for (int step = 0; step < 2000; ++step) {
        // The copy is taken before the change and compared after it, so a change that wrote into
        // storage shared with the copy would be found.
        const Ids copy = ids;
        const std::set<qint64> before = expected;
        // Just twelve values, -6 to 5, so inserts often meet a value that is present and removals
        // one that is absent.
        const qint64 value = qint64(random() % 12) - 6;
        ASSERT_EQ(ids.contains(value), expected.contains(value));
        if (random() % 2) {
            ids.insert(value);
            expected.insert(value);
        } else {
            ids.remove(value);
            expected.erase(value);
        }
        ASSERT_THAT(ids, testing::ElementsAreArray(expected));
        ASSERT_THAT(copy, testing::ElementsAreArray(before));
    }
}

TEST(FlatSet, isCombinedWithAnother)
{
    const Ids a{1, 2, 3};
    const Ids b{2, 3, 4};
    EXPECT_THAT(Ids(a).unite(b), ElementsAre(1, 2, 3, 4));
    EXPECT_THAT(Ids().unite(b), ElementsAre(2, 3, 4));
    EXPECT_THAT(Ids::symmetricDifference(a, b), ElementsAre(1, 4));
    EXPECT_THAT(Ids::symmetricDifference(a, a), ElementsAre());
    EXPECT_THAT(a.intersected(b), ElementsAre(2, 3));
    EXPECT_THAT(a.without(b), ElementsAre(1));
}
