/*
 * Checks how reactions are grouped by emoticon, ordered, toggled, stored and printed. A user has
 * at most one reaction after toggling, whereas insertReaction() and reading can also leave a group
 * for a null reaction. outline() turns the groups into a short text, so that the order of groups
 * and users can be compared at once. Groups are read by position and reactions within them by
 * time.
 */
#include "model/messages/TextMessageUserReactions.h"

#include "support/LogCapture.h"
#include "support/Test.h"

#include <QDateTime>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Reactions = TextMessageUserReactions;

// "X:1,2 Y:3", the users in the order of their group.
QString outline(const Reactions& reactions)
{
    // A group without reactions gives an empty text on both sides of the colon, so it shows as ":"
    // and is not lost from the outline.
    QStringList groups;
    for (qint64 index = 0; index < reactions.reactionGroupCount(); ++index) {
        QStringList users;
        for (const TextMessageUserReaction& reaction : reactions.reactionGroupAt(index))
            users.append(QString::number(reaction.m_userId));
        groups.append(reactions.emoticonUnicodeTextOfGroupAt(index) + ":" + users.join(','));
    }
    return groups.join(' ');
}

// The times 10 and 20 are far in the past, so a reaction toggled in a test sorts behind both.
Reactions twoGroups()
{
    Reactions reactions;
    reactions.insertReaction({"X", 1, 10});
    reactions.insertReaction({"Y", 2, 20});
    return reactions;
}

} // namespace

TEST(TextMessageUserReactions, togglingSetsMovesOrRemovesTheOneReactionOfAUser)
{
    const QString longest(Reactions::MaxEmoticonLength, 'z');
    // A larger group moves to the front, as when user 3 joins Y. A group left empty disappears,
    // and x is not X. An empty text just removes, while a negative user or a text one character
    // too long changes nothing, so the old reaction survives.
    const std::tuple<qint64, QString, QString> cases[] = {
        {3, "Z", "X:1 Y:2 Z:3"},
        {3, "Y", "Y:2,3 X:1"},
        {1, "Y", "Y:2,1"},
        {1, "X", "Y:2"},
        {1, "x", "Y:2 x:1"},
        {1, "", "Y:2"},
        {3, "", "X:1 Y:2"},
        {-1, "X", "X:1 Y:2"},
        {1, longest + "z", "X:1 Y:2"},
        {1, longest, "Y:2 " + longest + ":1"},
    };
    for (const auto& [userId, text, expected] : cases) {
        Reactions reactions = twoGroups();
        reactions.toggleUserReaction(userId, text);
        EXPECT_EQ(outline(reactions), expected) << userId << " toggles " << qPrintable(text);
    }
}

TEST(TextMessageUserReactions, aNewReactionIsTimedNow)
{
    const qint64 before = QDateTime::currentMSecsSinceEpoch();
    Reactions reactions;
    reactions.toggleUserReaction(1, "X");
    EXPECT_GE(reactions.reactionBy(1).m_reactionTimestampUtc, before);
}

TEST(TextMessageUserReactions, manyReactionsOfOneTimeKeepTheirOrderThroughTheirBytes)
{
    Reactions reactions;
    // With equal times the reaction inserted last comes first, hence user 99 at position 0.
    // Reading must keep such ties in stored order, and a hundred of them give an unstable sort
    // room to disturb it.
    for (qint64 userId = 0; userId < 100; ++userId)
        reactions.insertReaction({"X", userId, 5});
    EXPECT_EQ(reactions.reactionGroupBy("X")[0].m_userId, 99);
    EXPECT_EQ(Reactions::fromByteArray(reactions.toByteArray()), reactions);
}

TEST(TextMessageUserReactions, readingSortsByTimeAndDropsNullReactionsButNoGroup)
{
    // Group Y holds one reaction by user -1, which is null and dropped, yet the group stays until
    // adjust(). In X the times are 30 and 10, so user 2 moves ahead of user 1.
    Reactions reactions =
        Reactions::fromByteArray(hex("06 02000000"
                                     "1a 01000000 59 06 01000000 08 ffffffffffffffff 08 0100000000000000"
                                     "1a 01000000 58 06 02000000 08 0100000000000000 08 1e00000000000000"
                                     "                           08 0200000000000000 08 0a00000000000000"));
    EXPECT_EQ(outline(reactions), ": X:2,1");
    reactions.adjust();
    EXPECT_EQ(outline(reactions), "X:2,1");
}

TEST(TextMessageUserReactions, damagedBytesGiveNoneAtAll)
{
    LogCapture log;
    EXPECT_EQ(Reactions().toByteArray(), QByteArray());
    // A count of zero or -1 simply means no groups and is not logged.
    for (const char* none : {"", "06 00000000", "06 ffffffff"})
        EXPECT_TRUE(Reactions::fromByteArray(hex(none)).isEmpty());
    EXPECT_THAT(log.take(), IsEmpty());

    // Nine bytes are the last time with its tag. Group X is still complete but is not returned
    // either.
    EXPECT_TRUE(Reactions::fromByteArray(twoGroups().toByteArray().chopped(9)).isEmpty());
    // Both counts claim 2147483647 entries, so reading has to stop at the first missing item and
    // must not reserve room by the count.
    EXPECT_TRUE(Reactions::fromByteArray(hex("06 ffffff7f 1a 01000000 58 06 ffffff7f")).isEmpty());
    EXPECT_THAT(log.take(),
                ElementsAre(R"("Cannot read qint64 by index 8")", R"("Cannot read qint64 by index 3")"));
}

TEST(TextMessageUserReactions, whatIsNotThereIsNullOrEmpty)
{
    const Reactions reactions = twoGroups();
    EXPECT_TRUE(reactions.reactionBy(3).isNull());
    EXPECT_TRUE(reactions.reactionGroupBy("Z").isEmpty());
    EXPECT_TRUE(reactions.reactionGroupAt(2).isEmpty());
    EXPECT_TRUE(reactions.reactionGroupAt(0).reactionAt(-1).isNull());
    EXPECT_TRUE(reactions.reactionGroupAt(0).reactionAt(1).isNull());
}

TEST(TextMessageUserReactions, arePrintedAsCodePoints)
{
    Reactions reactions;
    EXPECT_EQ(reactions.toString(), "TextMessageUserReactions[empty]");
    // The thumb is two UTF-16 units but prints as the single code point 0001f44d.
    reactions.insertReaction({"A👍", 5, 9});
    reactions.insertReaction({});
    EXPECT_EQ(reactions.toString(),
              "TextMessageUserReactions[TextMessageUserReactionList[TextMessageReaction["
              "emoticonUnicodeText=\"U00000041U0001f44d\", userId=5, m_reactionTimestampUtc=9]],"
              "TextMessageUserReactionList[empty]]");
    EXPECT_EQ(TextMessageUserReaction().toString(), "TextMessageReaction[Null]");
}
