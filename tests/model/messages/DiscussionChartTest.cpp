/*
 * Checks a chart of the messages in a room, which holds the ids of the top-level messages, the
 * comments under each parent and the creation times. The tests change it message by message, as
 * well as through stored rows, and compare it by its text, its tree order or its bytes. A chart
 * must have its room set and be marked as not null before it accepts messages, which a helper
 * takes care of.
 */
#include "model/messages/DiscussionChart.h"

#include "model/messages/TextMessage.h"
#include "support/LogCapture.h"
#include "support/Test.h"

using testing::ElementsAre;

namespace {

constexpr qint64 RoomId = 7;

TextMessage message(qint64 id, qint64 parentId, qint64 roomId = RoomId)
{
    // The creation time is id + 100, so a time in a chart shows which message it came from.
    return TextMessage::of(id, 1, roomId, parentId, TextMessageType(), TextMarkupType(), QString(),
                           TextMessageProperties(), id + 100, 0);
}

DiscussionChart chartOf(const QList<TextMessage>& messages)
{
    DiscussionChart chart;
    chart.m_isNull = false;
    chart.m_roomId = RoomId;
    for (const TextMessage& message : messages)
        chart.onTextMessageInsertedOrUpdated_usedByDiscussionChartCacheOnly(message);
    return chart;
}

} // namespace

TEST(DiscussionChart, followsTheMessagesOfItsRoom)
{
    // Message 10 never arrives itself, yet its comments put it among the top-level ids. The
    // repeated 11 is entered once.
    DiscussionChart chart = chartOf({message(13, 10), message(12, 0), message(11, 10), message(11, 10)});
    EXPECT_EQ(chart.toString(), "DiscussionChart[m_roomId=7, m_topLevelTextMessageIds={10,12}, 10={11,13}]");
    EXPECT_THAT(chart.allTextMessageIdsSortedInTreeOrder(), ElementsAre(10, 11, 13, 12));
    // There is no time for 10, because only its comments were seen.
    EXPECT_EQ(chart.m_textMessageIdToCreatedUtcMillisMap, (IdToTimeMap{{11, 111}, {12, 112}, {13, 113}}));

    // Deleting 10 takes it off the top level but leaves its comment 13 in place. Message 20 was
    // never in the chart, and deleting it must not leave an empty entry under 12.
    for (const TextMessage& deleted : {message(10, 0), message(11, 10), message(20, 12)})
        chart.onTextMessageDeleted_usedByDiscussionChartCacheOnly(deleted);
    EXPECT_EQ(chart.toString(), "DiscussionChart[m_roomId=7, m_topLevelTextMessageIds={12}, 10={13}]");

    // With its last comment gone, the entry for 10 must vanish too, or the chart would not equal
    // one that never had it.
    chart.onTextMessageDeleted_usedByDiscussionChartCacheOnly(message(13, 10));
    EXPECT_FALSE(chart.hasChildren(10));
    EXPECT_EQ(chart, chartOf({message(12, 0)}));
}

TEST(DiscussionChart, findsTheCommentsThatNoWayLeadsTo)
{
    DiscussionChart chart;
    const auto insert = [&](const QList<std::pair<qint64, qint64>>& parentIdById) {
        for (const auto& [id, parentId] : parentIdById)
            chart.insertStored(id, parentId, 0);
    };
    // A parent of 0 or -1 marks a top-level message, so 1 and 5 are starting points and the rest
    // hang below them.
    insert({{1, 0}, {2, 1}, {3, 2}, {4, 3}, {5, -1}, {6, 5}});
    EXPECT_THAT(chart.unreachableTextMessageIds(), ElementsAre());

    constexpr qint64 Gone = 99;
    // Stored rows do not add a missing parent, unlike messages that arrive. So 10 to 12 hang from
    // nothing, 20 and 21 are each other's parent with 22 below them, and 30 is its own parent; the
    // search must end despite these loops.
    insert({{10, Gone}, {11, 10}, {12, 11}, {20, 21}, {21, 20}, {22, 20}, {30, 30}});
    EXPECT_THAT(chart.unreachableTextMessageIds(), ElementsAre(10, 11, 12, 20, 21, 22, 30));
}

TEST(DiscussionChart, refusesChangesWhenNullOrFromAnotherRoom)
{
    LogCapture log;
    DiscussionChart null;
    null.onTextMessageInsertedOrUpdated_usedByDiscussionChartCacheOnly(message(1, 0, 0));
    EXPECT_EQ(null, DiscussionChart());

    DiscussionChart chart = chartOf({message(1, 0)});
    // The room differs by one, so the deletion is refused and id 1 stays.
    chart.onTextMessageDeleted_usedByDiscussionChartCacheOnly(message(1, 0, RoomId + 1));
    EXPECT_THAT(chart.m_topLevelTextMessageIds, ElementsAre(1));
    EXPECT_THAT(log.take(), ElementsAre("The modifier method cannot be called on a null DiscussionChart.",
                                        "Wrong roomId"));
}

TEST(DiscussionChart, isSavedAsFourItems)
{
    // A null chart is no bytes, while an empty one still writes its room and three empty items. In
    // the last case the third item has 22 bytes, parent 10 with its list {11}, and the fourth has
    // 18: id 11 and its time 0x6f = 111.
    const std::pair<DiscussionChart, QByteArray> cases[] = {
        {DiscussionChart(), {}},
        {chartOf({}), hex("08 0700000000000000  12 00000000  18 00000000  18 00000000")},
        {chartOf({message(11, 10)}), hex("08 0700000000000000  12 01000000 0a00000000000000"
                                         "18 16000000 08 0a00000000000000 12 01000000 0b00000000000000"
                                         "18 12000000 08 0b00000000000000 08 6f00000000000000")},
    };
    for (const auto& [chart, bytes] : cases) {
        EXPECT_EQ(chart.toByteArray(), bytes);
        EXPECT_EQ(DiscussionChart::fromByteArray(bytes), chart);
    }
}

TEST(DiscussionChart, damagedBytesGiveANullChartAndOneLine)
{
    const QByteArray head = hex("08 0700000000000000  12 00000000");
    // In turn: the fourth item is missing, an id in it has no time, and the third item holds a
    // byte that is no valid item. The intact room id in front must not survive into the result.
    const std::pair<const char*, const char*> cases[] = {
        {"18 00000000", R"("Cannot read QByteArray by index 3")"},
        {"18 00000000  18 09000000 08 0b00000000000000", R"("Cannot read qint64 by index 1")"},
        {"18 01000000 ff  18 00000000", R"("Cannot create ArgList from QByteArray")"},
    };
    for (const auto& [tail, line] : cases) {
        LogCapture log;
        EXPECT_EQ(DiscussionChart::fromByteArray(head + hex(tail)), DiscussionChart());
        EXPECT_THAT(log.take(), ElementsAre(line));
    }
}
