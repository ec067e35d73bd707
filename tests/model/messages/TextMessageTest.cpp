/*
 * Covers single messages and sets of them: their bytes, their printed form, lookups, and the
 * cropping that keeps a set within a size limit. Most cases start from message(), whose fixed
 * fields match the bytes that bytesWith() spells out. Sets go through sent() and received(), and
 * these use different wire types: the writing one may drop messages, the reading one takes what is
 * there. The size tests depend on the exact byte count of a message, so a new property or item
 * changes their numbers.
 */
#include "model/messages/TextMessageSet.h"
#include "support/LogCapture.h"
#include "support/Test.h"

#include <QDateTime>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The default text is one character but two bytes in UTF-8, so a length counted in characters
// would show up in the byte tests.
TextMessage message(qint64 id, const QString& text = "é")
{
    return TextMessage::of(id, 2, 3, 4, TextMessageType::Issue, TextMarkupType::TextMarkdown, text,
                           TextMessageProperties(), 5, 6);
}

// The bytes of message(1), with the given items for its type and its markup.
QByteArray bytesWith(const char* typeAndMarkup)
{
    // Hex 74 is 116, the size of default properties, so this length must change together with
    // them.
    return hex("08 0100000000000000 08 0200000000000000 08 0300000000000000 08 0400000000000000")
           + hex(typeAndMarkup) + hex("1a 02000000 c3a9  18 74000000") + TextMessageProperties().toByteArray()
           + hex("08 0500000000000000 08 0600000000000000");
}

ArgList sent(const TextMessageSet& messages)
{
    ArgList args;
    WireItem<TextMessagesThatFit>::write(args, messages);
    return args;
}

TextMessageSet received(const ArgList& args)
{
    ArgReader reader(args);
    const TextMessageSet messages = WireItem<TextMessageSet>::read(reader);
    EXPECT_FALSE(reader.hasError());
    return messages;
}

} // namespace

TEST(TextMessage, isSentAsTenItems)
{
    // The type is a qint16 and the markup a qint8; 0001 is little-endian for 256.
    const QByteArray bytes = bytesWith("04 0001 02 03");
    EXPECT_EQ(message(1).toByteArray(), bytes);
    EXPECT_EQ(TextMessage().toByteArray(), QByteArray());

    TextMessage read;
    // Items after the tenth are ignored, here a Bool.
    ASSERT_TRUE(TextMessage::fromByteArray(bytes + hex("01 01"), &read));
    EXPECT_EQ(read, message(1));
}

TEST(TextMessage, anUnknownNumberFallsBackButAWrongItemIsRefused)
{
    LogCapture log;
    TextMessage read;
    // The type comes as a qint8 where a qint16 belongs. That fails the whole message, unlike an
    // unknown number of the right width.
    EXPECT_FALSE(TextMessage::fromByteArray(bytesWith("02 00 02 03"), &read));
    EXPECT_TRUE(read.isNull());
    EXPECT_THAT(log.take(), ElementsAre(R"("Cannot read qint16 by index 4")"));

    // Hex 2c01 is 300. Neither number is known, so each is logged and replaced by its default
    // while the message is still accepted.
    ASSERT_TRUE(TextMessage::fromByteArray(bytesWith("04 2c01 02 00"), &read));
    EXPECT_EQ(read.m_textMessageType, TextMessageType::Regular);
    EXPECT_EQ(read.m_textMarkupType, TextMarkupType::TextPlain);
    EXPECT_THAT(log.take(), ElementsAre("Unexpected value: 300", "Unexpected value: 0"));
}

TEST(TextMessage, isPrintedWithItsPropertiesButNoReactions)
{
    TextMessage issue = message(1);
    issue.m_properties.m_issueAssignees = {9, 3};
    issue.m_properties.m_textMessageUserReactions.toggleUserReaction(1, "X");
    EXPECT_EQ(issue.toString(),
              "QString TextMessage[m_textMessageId=1, m_userId=2, m_roomId=3, m_parentTextMessageId=4, "
              "m_textMessageType.name()=Issue, m_textMarkupType.name()=TextMarkdown, m_text=é, "
              "m_properties=QString TextMessageProperties[m_priority.name()=Normal, m_lastEditedUtcMillis=0, "
              "m_textMessageReadTimestamps=TextMessageReadTimestamps[], m_issueType.name()=Task, "
              "m_issueStatus.name()=Backlog, m_issueAssignees={3,9}, "
              "m_dateTimeDuration.toDebugString()=DateTimeDuration[Null], m_repliedToTextMessageId=-1], "
              "m_createdUtcMillis=5, m_lastModifiedUtcMillis=6]");
    EXPECT_EQ(TextMessageSet(TextMessage()).toString(), "QString TextMessageSet[QString TextMessage[Null]]");
}

TEST(TextMessage, makeUnreadLeavesOneReader)
{
    // Taken before the call and compared with "not less", because both readings of the clock can
    // fall into the same millisecond.
    const qint64 before = QDateTime::currentMSecsSinceEpoch();
    TextMessage edited = message(1);
    edited.m_properties.m_textMessageReadTimestamps = {{5, 1}, {7, 1}};
    edited.makeUnread(9);

    EXPECT_GE(edited.m_lastModifiedUtcMillis, before);
    EXPECT_EQ(edited.m_properties.m_textMessageReadTimestamps,
              (TextMessageReadTimestamps{{9, edited.m_lastModifiedUtcMillis}}));
    EXPECT_TRUE(TextMessage::isEqualByDatabaseKeysAndParent(edited, message(1)));
}

TEST(TextMessage, everyIdIsAKey)
{
    for (const auto id : {&TextMessage::m_textMessageId, &TextMessage::m_userId, &TextMessage::m_roomId,
                          &TextMessage::m_parentTextMessageId}) {
        TextMessage other = message(1);
        // With -5 as its parent the message no longer counts as a comment; with another id changed
        // it keeps parent 4 and still does.
        other.*id = -5;
        EXPECT_FALSE(TextMessage::isEqualByDatabaseKeysAndParent(other, message(1)));
        EXPECT_EQ(other.isComment(), id != &TextMessage::m_parentTextMessageId);
    }
}

TEST(TextMessage, knowsItsSizeInASet)
{
    // The texts cover UTF-8 forms of one to four bytes and a lone surrogate, which has no valid
    // form, so the computed size must agree with what the writer really puts out.
    for (const TextMessage& one :
         {TextMessage(), message(1, ""), message(1, "aé€👍"), message(1, QChar(0xd800))})
        EXPECT_EQ(one.serializedSize(),
                  sent(TextMessageSet(one)).data().size() - arg_item::CountedHeaderSize);
}

TEST(TextMessageSet, findsByIdRoomAndPosition)
{
    // The set sorts by id, giving 2, 5, 9, so position 1 is message 5. A length of -1 runs to the
    // end, and a start past the end gives nothing.
    const TextMessageSet set = {message(5), message(2), message(9)};
    EXPECT_EQ(set.findByTextMessageId(5), message(5));
    EXPECT_TRUE(set.containsByTextMessageId(9));
    EXPECT_FALSE(set.containsByTextMessageId(4));
    EXPECT_FALSE(TextMessageSet(TextMessage()).containsByTextMessageId(0));
    EXPECT_TRUE(set.containsTextMessagesFromRoom(3));
    EXPECT_FALSE(set.containsTextMessagesFromRoom(2));
    EXPECT_THAT(set.mid(1, 1).textMessageIds(), ElementsAre(5));
    EXPECT_THAT(set.mid(1, -1).textMessageIds(), ElementsAre(5, 9));
    EXPECT_THAT(set.mid(4, 2), ElementsAre());
}

TEST(TextMessageSet, croppingKeepsAnUnbrokenRun)
{
    using enum TextMessageSet::Keep;
    // With an empty text the items take 185 bytes, and a five-byte header in the set makes 190. At
    // 479 from the oldest, messages 1 and 3 would fit with 380 bytes, but 3 is dropped too:
    // cropping stops at the first message that does not fit.
    const auto cropped = [](qsizetype maxSize, TextMessageSet::Keep keep) {
        // 190, 290 and 190 bytes
        TextMessageSet set = {message(1, ""), message(2, QString(100, 'x')), message(3, "")};
        set.cropByMaxSerializedSize(maxSize, keep);
        return set.textMessageIds();
    };
    EXPECT_THAT(cropped(670, Oldest), ElementsAre(1, 2, 3));
    EXPECT_THAT(cropped(480, Oldest), ElementsAre(1, 2));
    EXPECT_THAT(cropped(479, Oldest), ElementsAre(1));
    EXPECT_THAT(cropped(189, Oldest), ElementsAre());
    EXPECT_THAT(cropped(669, Newest), ElementsAre(2, 3));
    EXPECT_THAT(cropped(479, Newest), ElementsAre(3));
    EXPECT_THAT(cropped(189, Newest), ElementsAre());
}

TEST(TextMessageSet, isNeverSentLargerThanAFrameAllows)
{
    // This message takes 190 bytes less than the limit, so an empty one after it fills the limit
    // exactly. Below, the text "x" makes message 2 one byte too long, and message 3 goes with it
    // although it would fit alone.
    const TextMessage large = message(1, QString(7'549'747 - 2 * 190, 'x'));
    const TextMessageSet fitting = {large, message(2, "")};
    LogCapture log;
    EXPECT_TRUE(received(sent(fitting)) == fitting);
    EXPECT_THAT(log.take(), IsEmpty());

    EXPECT_THAT(received(sent({large, message(2, "x"), message(3, "")})).textMessageIds(), ElementsAre(1));
    EXPECT_THAT(log.take(QtWarningMsg),
                ElementsAre("2 TextMessages were not serialized due to buffer overflow."));
}
