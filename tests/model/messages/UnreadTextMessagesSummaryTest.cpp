/*
 * Checks the unread messages of one user, kept as a set of message ids for each room: the counts,
 * the printed text and the saved bytes. Rooms without unread messages are kept and saved as well.
 */
#include "model/messages/UnreadTextMessagesSummary.h"

#include "support/LogCapture.h"
#include "support/Test.h"

using testing::ElementsAre;

namespace {

using Summary = UnreadTextMessagesSummary;
using IdsByRoom = QMap<qint64, FlatSet<qint64>>;

} // namespace

TEST(UnreadTextMessagesSummary, countsByRoomAndInAll)
{
    // Message 9 is in two rooms, so it counts twice in the total of 4 but appears once among the
    // ids of all rooms.
    const Summary summary = Summary::of(3, IdsByRoom{{1, {9, 12}}, {2, {5, 9}}, {4, {}}});
    EXPECT_EQ(summary.unreadTextMessagesTotalCount(), 4);
    EXPECT_EQ(summary.unreadTextMessagesByRoomCount(2), 2);
    EXPECT_EQ(summary.unreadTextMessagesByRoomCount(3), 0);
    EXPECT_THAT(summary.unreadTextMessageIdsInAllRooms(), ElementsAre(5, 9, 12));
}

TEST(UnreadTextMessagesSummary, isSavedAndPrintedRoomByRoom)
{
    const Summary summary = Summary::of(3, IdsByRoom{{7, {41, 42}}, {9, {}}});
    EXPECT_EQ(summary.toString(), "UnreadTextMessagesSummary[m_userId=3, {roomId=7, textMessageIds=[41,42]}, "
                                  "{roomId=9, textMessageIds=[]}]");
    EXPECT_EQ(Summary().toString(), "UnreadTextMessagesSummary[Null]");

    const QByteArray bytes = hex("08 0300000000000000"
                                 "08 0700000000000000 12 02000000 2900000000000000 2a00000000000000"
                                 "08 0900000000000000 12 00000000");
    EXPECT_EQ(summary.toByteArray(), bytes);
    EXPECT_EQ(Summary().toByteArray(), QByteArray());

    LogCapture log;
    EXPECT_EQ(Summary::fromByteArray(bytes), summary);
    // The first nine bytes are just the user id, which is a complete summary without rooms.
    EXPECT_EQ(Summary::fromByteArray(bytes.first(9)), Summary::of(3, IdsByRoom()));
    EXPECT_EQ(Summary::fromByteArray({}), Summary());
    // Five bytes are the empty id list of room 9. A room id without its list makes the whole
    // summary null.
    EXPECT_EQ(Summary::fromByteArray(bytes.chopped(5)), Summary());
    EXPECT_EQ(log.take().size(), 1);
}
