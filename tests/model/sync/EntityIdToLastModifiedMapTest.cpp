/*
 * Checks a sorted map from entity ids to times, together with the id ranges that cut pieces out of
 * it and the numbers of the entity types. Changes are made to a map and then compared through its
 * text, its bytes or an equal map. Ids are signed, ranges include both ends, and a failed read
 * leaves the target as it was.
 */
#include "model/sync/EntityIdToLastModifiedMap.h"

#include "model/sync/EntityType.h"
#include "support/LogCapture.h"
#include "support/Test.h"

using testing::ElementsAre;

namespace {

using Map = EntityIdToLastModifiedMap;

const Map fiveIds = {{5, 1}, {10, 2}, {15, 3}, {20, 4}, {25, 5}};

} // namespace

TEST(EntityIdToLastModifiedMap, staysSortedAndLeavesItsCopiesAlone)
{
    // Id 9 is given twice and the later time stays, as with insert, so the copy prints 9:3.
    Map map = {{9, 1}, {3, 2}, {9, 3}};
    const Map copy = map;
    map.insert(12, 4);
    map.insert(5, 5);
    map.insert(3, 6);
    map.insert(12, 7);
    map.remove(9);
    map.remove(4);

    EXPECT_EQ(map.toString(), "EntityIdToLastModifiedMap[3:6, 5:5, 12:7]");
    EXPECT_EQ(copy.toString(), "EntityIdToLastModifiedMap[3:2, 9:3]");
    EXPECT_EQ(map.value(5), 5);
    EXPECT_EQ(map.value(4, -1), -1);
    EXPECT_FALSE(map.contains(13));
    EXPECT_THAT(map.entityIds(), ElementsAre(3, 5, 12));
}

TEST(EntityIdToLastModifiedMap, submapIncludesBothEnds)
{
    EXPECT_EQ(fiveIds.submap(EntityIdRange::of(10, 20)), (Map{{10, 2}, {15, 3}, {20, 4}}));
    EXPECT_EQ(fiveIds.submap(EntityIdRange::of(LLONG_MIN, LLONG_MAX)), fiveIds);
    EXPECT_EQ(fiveIds.submap(EntityIdRange::of(11, 14)), Map());
    // A range whose ends are swapped is empty rather than an error.
    EXPECT_EQ(fiveIds.submap(EntityIdRange::of(25, 5)), Map());
    EXPECT_EQ(Map().submap(EntityIdRange::of(1, 2)), Map());
    // A default range runs from 0 to 0, so it picks id 0 and leaves out id 1.
    EXPECT_EQ((Map{{0, 7}, {1, 8}}).submap(EntityIdRange()), (Map{{0, 7}}));
}

TEST(EntityIdToLastModifiedMap, latestIdsLieAboveTheBound)
{
    // The bound itself is excluded, and the count keeps the highest ids: 15, 20 and 25 lie above
    // 10, and a count of 2 leaves 20 and 25. A count of -1 sets no limit.
    EXPECT_THAT(fiveIds.latestEntityIds(10, 2), ElementsAre(20, 25));
    EXPECT_THAT(fiveIds.latestEntityIds(10, -1), ElementsAre(15, 20, 25));
    EXPECT_THAT(fiveIds.latestEntityIds(19, LLONG_MAX), ElementsAre(20, 25));
    EXPECT_THAT(fiveIds.latestEntityIds(10, 0), ElementsAre());
    EXPECT_THAT(fiveIds.latestEntityIds(25, 3), ElementsAre());
}

TEST(EntityIdToLastModifiedMap, isSentAsBarePairs)
{
    const QByteArray bytes = hex("ffffffffffffffff 0700000000000000  0500000000000000 6400000000000000");
    EXPECT_EQ((Map{{5, 100}, {-1, 7}}).toByteArray(), bytes);

    Map map;
    // The pairs arrive unsorted as 5:1, -1:7, 5:100. Reading sorts them but, unlike insert,
    // ignores the second time of id 5.
    ASSERT_TRUE(Map::fromByteArray(hex("0500000000000000 0100000000000000") + bytes, &map));
    EXPECT_EQ(map, (Map{{-1, 7}, {5, 1}})) << "the first time of an id stays";

    LogCapture log;
    EXPECT_FALSE(Map::fromByteArray(bytes.first(20), &map));
    // A pair takes 16 bytes, so 24 is refused although it holds whole numbers.
    EXPECT_FALSE(Map::fromByteArray(bytes.first(24), &map));
    EXPECT_THAT(log.take(), ElementsAre("Invalid byteArray.length(): 20", "Invalid byteArray.length(): 24"));
    EXPECT_EQ(map.size(), 2);

    ASSERT_TRUE(Map::fromByteArray({}, &map));
    EXPECT_TRUE(map.isEmpty());
}

TEST(EntityIdRange, holdsItsEndsAndLiesOpenInAMessage)
{
    const EntityIdRange range = EntityIdRange::of(5, 9);
    EXPECT_TRUE(range.isInRange(5) && range.isInRange(9));
    EXPECT_FALSE(range.isInRange(4) || range.isInRange(10));
    EXPECT_EQ(range.toString(), "QString EntityIdRange[5..9]");
    EXPECT_EQ(EntityIdRange().toString(), "QString EntityIdRange[Null]");

    ArgList args;
    WireItem<EntityIdRange>::write(args, range);
    EXPECT_EQ(args.data(), hex("08 0500000000000000 08 0900000000000000"));
}

TEST(EntityType, hasNoNumberFour)
{
    LogCapture log;
    EXPECT_EQ(EntityType::fromInt(4), EntityType::Unknown);
    EXPECT_EQ(EntityType::fromInt(5), EntityType::Attachment);
    EXPECT_EQ(EntityType::fromInt(6).displayName(), "Local Data Item");
    EXPECT_THAT(log.take(), ElementsAre("Unexpected value: 4"));
}
