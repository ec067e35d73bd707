/*
 * Checks the byte layout of a message's properties and what reading gives when bytes are missing,
 * of the wrong type or out of range. One filled object is compared with bytes written out by hand,
 * in both directions, so that writer and reader cannot drift together. Smaller cases put a single
 * entry into an ArgMap, write the map and read it back as properties. A call to take() also
 * empties the LogCapture, so a check of the log covers just the reads since the previous one.
 */
#include "model/messages/TextMessageProperties.h"

#include "support/LogCapture.h"
#include "support/Test.h"

#include <QDateTime>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Each entry is a qint16 key followed by a byte array that wraps the typed value. Key 3 shows how
// lengths nest: 16 bytes of id and time behind a five-byte header make 21, hex 15. Numbers are
// little-endian.
const QByteArray filledBytes =
    hex("04 0100 18 02000000 02 01"
        "04 0200 18 09000000 08 0b00000000000000"
        "04 0300 18 15000000 18 10000000 0100000000000000 0200000000000000"
        "04 0400 18 02000000 02 03"
        "04 0500 18 02000000 02 07"
        "04 0600 18 15000000 12 02000000 0300000000000000 0900000000000000"
        "04 0700 18 15000000 18 10000000 0400000000000000 0500000000000000"
        "04 0800 18 09000000 08 0c00000000000000"
        "04 0900 18 27000000 18 22000000"
        "    06 01000000 1a 01000000 58 06 01000000 08 0500000000000000 08 0900000000000000");

TextMessageProperties filled()
{
    TextMessageUserReactions reactions;
    reactions.insertReaction({"X", 5, 9});
    // The assignees go in as 9, 3 but stand as 3, 9 in the bytes, because FlatSet keeps them
    // sorted.
    return TextMessageProperties::of(TextMessagePriority::Critical, 11, TextMessageReadTimestamps{{1, 2}},
                                     IssueType::Bug, IssueStatus::Declined, FlatSet<qint64>{9, 3},
                                     DateTimeDuration::of(4, 5), 12, reactions);
}

template<class T>
TextMessageProperties readWith(qint16 key, const T& value)
{
    ArgMap map;
    map.insert(key, value);
    return TextMessageProperties::fromByteArray(map.toByteArray());
}

} // namespace

TEST(TextMessageProperties, areStoredUnderNineKeys)
{
    EXPECT_EQ(filled().toByteArray(), filledBytes);
    EXPECT_EQ(TextMessageProperties::fromByteArray(filledBytes), filled());
    EXPECT_EQ(filled().serializedSize(), filledBytes.size());
    EXPECT_EQ(TextMessageProperties().serializedSize(), 116);
}

TEST(TextMessageProperties, whatCannotBeReadKeepsItsDefault)
{
    const TextMessageProperties defaults;
    LogCapture log;
    EXPECT_EQ(TextMessageProperties::fromByteArray({}), defaults);
    // Losing the last byte costs every value and not just the ninth, since a map that cannot be
    // read to its end gives no entries.
    EXPECT_EQ(TextMessageProperties::fromByteArray(filledBytes.chopped(1)), defaults);
    // A value of the wrong type or an unknown key is passed over without a log line.
    EXPECT_EQ(readWith(1, qint16(0)), defaults);
    EXPECT_EQ(readWith(8, qint32(4)), defaults);
    EXPECT_EQ(readWith(10, qint8(1)), defaults);
    EXPECT_THAT(log.take(), IsEmpty());

    // Now the type is right but the value is not, which is logged. A duration takes 16 bytes, so
    // 17 are refused.
    EXPECT_EQ(readWith(1, qint8(9)), defaults);
    EXPECT_EQ(readWith(4, qint8(8)), defaults);
    EXPECT_EQ(readWith(5, qint8(6)), defaults);
    EXPECT_EQ(readWith(7, QByteArray(17, 0)), defaults);
    EXPECT_THAT(log.take(), ElementsAre("Unexpected value: 9", "Unexpected value: 8", "Unexpected value: 6",
                                        "Wrong serializedForm.length() 17"));

    EXPECT_THAT(readWith(6, QList<qint64>{9, 3, 9}).m_issueAssignees, ElementsAre(3, 9));
}

TEST(TextMessageProperties, readMarksAreExtractedWithoutDecodingTheRest)
{
    ArgMap map;
    // Decoding status 6 would log a line, as the test above shows, so the empty log proves that
    // this entry was left alone.
    map.insertInt8(5, 6);
    map.insertByteArray(3, hex("0100000000000000 0200000000000000"));

    LogCapture log;
    EXPECT_EQ(TextMessageProperties::extractTextMessageReadTimestamps(map.toByteArray()),
              (TextMessageReadTimestamps{{1, 2}}));
    map.insertInt64(3, 1);
    for (const QByteArray& bytes : {map.toByteArray(), QByteArray(), hex("ff")})
        EXPECT_TRUE(TextMessageProperties::extractTextMessageReadTimestamps(bytes).isEmpty());
    EXPECT_THAT(log.take(), IsEmpty());
}

TEST(TextMessageReadTimestamps, readingSortsAndIgnoresWhatIsLeftOver)
{
    // User 7 comes twice and the later mark, 200, replaces 10. The last eight bytes are half a
    // pair and are dropped.
    const auto marks = TextMessageReadTimestamps::fromByteArray(
        hex("0700000000000000 0a00000000000000  0300000000000000 6400000000000000"
            "0700000000000000 c800000000000000  0900000000000000"));
    EXPECT_EQ(marks.toString(), "TextMessageReadTimestamps[3:100, 7:200]");
    EXPECT_THAT(marks.userIds(), ElementsAre(3, 7));
    EXPECT_EQ(TextMessageReadTimestamps::fromByteArray(QByteArray(15, 1)).countRead(), 0);
}

TEST(DateTimeDuration, isPrintedInLocalTime)
{
    // Built from local time, so the expected text does not depend on the time zone of the machine.
    const qint64 start = QDateTime(QDate(2026, 3, 5), QTime(14, 30)).toMSecsSinceEpoch();
    EXPECT_EQ(DateTimeDuration::of(start, 5'400'000).toFormattedString(), "Mar 05, 2026 14:30 PM, 01:30");
    EXPECT_EQ(DateTimeDuration::of(start, 86'400'000).toFormattedString(), "Mar 05, 2026 14:30 PM, ");
    EXPECT_EQ(
        DateTimeDuration::of(start, 2).toDebugString(),
        QString("DateTimeDuration[m_dateTimeUtcMillis=%1 (Thu Mar 5 14:30:00 2026), m_durationMillis=2]")
            .arg(start));
    EXPECT_NE(DateTimeDuration::of(0, 0), DateTimeDuration());
}

TEST(TextMessagePriority, aSmallerNumberIsHigher)
{
    const TextMessagePriority normal;
    EXPECT_TRUE(TextMessagePriority(TextMessagePriority::High).isEqualOrHigherThan(normal));
    EXPECT_TRUE(normal.isEqualOrHigherThan(normal));
    EXPECT_FALSE(TextMessagePriority(TextMessagePriority::Low).isEqualOrHigherThan(normal));
    EXPECT_EQ(normal.toString(), "QString TextMessagePriority[m_value=Normal]");
}
