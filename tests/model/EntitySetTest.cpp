/*
 * Checks a set that keeps one entity for a primary key, in ascending key order, by filling it with
 * small keyed values and comparing what it then holds.
 */
#include "model/EntitySet.h"
#include "support/Test.h"

using testing::ElementsAre;

namespace {

struct Thing
{
    qint64 id = 0;
    char version = 0;

    // Compares the version as well as the id, so that a test can tell which of two entities with
    // the same key was kept.
    bool operator==(const Thing&) const = default;
};

qint64 primaryKey(const Thing& thing)
{
    return thing.id;
}

using Things = EntitySet<Thing>;

} // namespace

TEST(EntitySet, ordersAListAndKeepsTheLastOfEachKey)
{
    EXPECT_THAT(Things({{5, 'a'}, {1, 'a'}, {5, 'b'}, {-3, 'a'}, {1, 'b'}, {5, 'c'}}),
                ElementsAre(Thing{-3, 'a'}, Thing{1, 'b'}, Thing{5, 'c'}));
    EXPECT_THAT(Things({{1, 'a'}, {1, 'b'}}), ElementsAre(Thing{1, 'b'}));
}

TEST(EntitySet, insertsInOrderAndReplacesAnEntityOfTheSameKey)
{
    Things things;
    for (const Thing thing : {Thing{5, 'a'}, {9, 'a'}, {9, 'b'}, {1, 'a'}, {7, 'a'}, {5, 'b'}})
        things.insert(thing);
    EXPECT_THAT(things, ElementsAre(Thing{1, 'a'}, Thing{5, 'b'}, Thing{7, 'a'}, Thing{9, 'b'}));
}

TEST(EntitySet, findsOnlyWhatItHolds)
{
    const Things things{{2, 'a'}, {4, 'b'}, {6, 'c'}};
    for (const Thing& thing : things)
        EXPECT_EQ(things.find(thing.id), thing);
    // A missing id gives a default Thing, whose id is 0. The ids 1, 3 and 7 lie before, between
    // and after the stored keys.
    for (const qint64 absent : {1, 3, 7})
        EXPECT_EQ(things.find(absent), Thing()) << absent;
    EXPECT_FALSE(Things().contains(0));
    EXPECT_THAT(things.selectByIds({1, 4, 6, 99}), ElementsAre(Thing{4, 'b'}, Thing{6, 'c'}));
}

TEST(EntitySet, changesLeaveItsCopiesAlone)
{
    const Things original{{2, 'a'}, {4, 'a'}, {6, 'a'}};
    Things things = original;
    // The id 3 is absent, and removing it must not take a neighbour along: just 4 goes, which
    // leaves 2 and 6.
    things.remove(3);
    things.remove(4);
    EXPECT_THAT(things.ids(), ElementsAre(2, 6));

    things = original;
    things.insert({4, 'b'});
    EXPECT_THAT(original, ElementsAre(Thing{2, 'a'}, Thing{4, 'a'}, Thing{6, 'a'}));
}
