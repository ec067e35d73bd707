// Loading and deleting thousands of messages at a time.
#include "CacheFixture.h"

namespace {

// Room 1 comes from the fixture, and the constructor adds 2 to 5. The messages go to the rooms in
// turn, 2000 to each, odd ids from Bob and even ones from Ann. They start out unread for both, so
// a user's unread count begins at 2000 a room, his own messages included.
class LongHistoryTest : public CacheFixture
{
protected:
    static constexpr qint64 RoomCount = 5;
    static constexpr qint64 MessageCount = 10'000;

    // Message 5 gives 1 + 4 % 5 = 5, and message 6 gives 1 + 5 % 5 = 1 again.
    static qint64 roomIdOf(qint64 textMessageId) { return 1 + (textMessageId - 1) % RoomCount; }

    LongHistoryTest()
    {
        for (int i = 1; i < RoomCount; ++i)
            addRoom(cache(), {m_ann, m_bob});
        for (qint64 id = 1; id <= MessageCount; ++id)
            messages()->insertTextMessage(makeMessage(id, 1 + id % 2, roomIdOf(id)));
    }

    void preloadToTheEnd()
    {
        // A call does one slice and tells whether the work is done, so the condition is the whole
        // loop.
        while (!messages()->preloadRooms()) {
        }
    }

    // Asks the cache and the database behind it the same questions. A question also loads what the
    // cache doesn't hold yet, so a test about held data must have it loaded before it writes.
    void expectAgreement()
    {
        TextMessageDao* stored = uncached()->textMessageDao();
        for (qint64 id = 1; id <= RoomCount; ++id) {
            SCOPED_TRACE(id);
            EXPECT_TRUE(messages()->textMessageIdToLastModifiedMap(id)
                        == stored->textMessageIdToLastModifiedMap(id));
            EXPECT_EQ(messages()->textMessageCountByUserIdInRoom(id),
                      stored->textMessageCountByUserIdInRoom(id));
            EXPECT_EQ(messages()->textMessageSummaryChecksum(id, 10),
                      stored->textMessageSummaryChecksum(id, 10));
            EXPECT_TRUE(messages()->discussionChartByRoomId(id) == stored->discussionChartByRoomId(id));
        }
        for (const qint64 userId : {m_ann.m_userId, m_bob.m_userId})
            EXPECT_TRUE(messages()->unreadTextMessagesSummaryByUserId(userId)
                        == stored->unreadTextMessagesSummaryByUserId(userId));
    }
};

} // namespace

TEST_F(LongHistoryTest, isPreloadedInSlices)
{
    EXPECT_FALSE(messages()->preloadRooms());
    preloadToTheEnd();

    // Counted before expectAgreement, whose own questions would load the rooms.
    EXPECT_EQ(sizeOf("m_textMessageIdToLastModifiedCache"), RoomCount);
    EXPECT_EQ(sizeOf("m_userIdsByRoomIdCache"), RoomCount);
    expectAgreement();
}

TEST_F(LongHistoryTest, preloadingMissesNoWriteBetweenItsSlices)
{
    // Deleted before the first slice, so that its return in room 3 further down is the insertion
    // of an old id.
    messages()->deleteTextMessageByTextMessageId(3);
    ASSERT_FALSE(messages()->preloadRooms());

    // 1 and 9996 both lie in room 1, near either end of the history.
    for (const qint64 id : {qint64(1), MessageCount - 4}) {
        TextMessage edited = messages()->findTextMessageByTextMessageId(id);
        edited.makeUnread(1);
        messages()->updateTextMessage(edited);
    }
    messages()->deleteTextMessageByTextMessageId(2);
    messages()->insertTextMessage(makeMessage(3, 1, roomIdOf(3)));
    messages()->deleteTextMessagesByRoomId(4);
    messages()->deleteTextMessageByTextMessageId(MessageCount);
    messages()->insertTextMessage(makeMessage(MessageCount + 5, 1, 5));
    preloadToTheEnd();

    // Room 2 lost an old message, room 3 got an old id back and room 4 lost everything; these are
    // left to be loaded when asked for. Room 1 had only edits and room 5 only changes at the end,
    // and both stay preloaded.
    EXPECT_EQ(sizeOf("m_textMessageIdToLastModifiedCache"), 2) << "the first and the last room";
    expectAgreement();
}

TEST_F(LongHistoryTest, preloadingBeginsAgainWhenTheCacheIsClearedButNotForEver)
{
    ASSERT_FALSE(messages()->preloadRooms());
    // Done behind the cache: a preload that went on from its first slice would bring message 1
    // back.
    uncached()->textMessageDao()->deleteTextMessageByTextMessageId(1);
    cache()->clearCache();
    preloadToTheEnd();
    expectAgreement();

    // The cache is emptied before each slice. If that sent the preload back to its beginning every
    // time, it would never end, so it must return true within 100 calls.
    int attemptCount = 0;
    do {
        cache()->clearCache();
    } while (!messages()->preloadRooms() && ++attemptCount < 100);
    EXPECT_LT(attemptCount, 100);
}

TEST_F(LongHistoryTest, loadingWhatIsUnreadMissesNoWriteBetweenItsSlices)
{
    constexpr qint64 AnnsId = 1;
    messages()->setTextMessageReadTimestampsByTextMessageIds({1, 2, 7'000}, AnnsId, 5);
    ASSERT_FALSE(messages()->preloadUnreadTextMessages(AnnsId));

    messages()->setTextMessageReadTimestampsByTextMessageIds({6, 8, 8'000}, AnnsId, 5);
    messages()->deleteTextMessageByTextMessageId(11);
    messages()->deleteTextMessageByTextMessageId(MessageCount);
    messages()->deleteTextMessagesByRoomId(4);
    messages()->insertTextMessage(makeMessage(MessageCount + 1, 2, 1));
    messages()->insertTextMessage(makeMessage(MessageCount + 5, 2, 5));
    // Kept so that Ann can return to room 2 with the same relation.
    const UserToRoomRelation membership =
        cache()->userToRoomRelationDao()->findUserToRoomRelationByUserIdAndRoomId(AnnsId, 2);
    cache()->userToRoomRelationDao()->deleteUserToRoomRelationByUserIdAndRoomId(AnnsId, 2);

    // In room 5 Ann has read 7000 and 8000, 10000 is deleted and 10005 is new: 2000 - 3 + 1 =
    // 1998. The question comes in the middle of the loading and must still be answered in full.
    EXPECT_EQ(messages()->unreadTextMessageCount(AnnsId, 5), MessageCount / RoomCount - 2);
    while (!messages()->preloadUnreadTextMessages(AnnsId)) {
    }
    expectAgreement();
    cache()->userToRoomRelationDao()->insertOrReplaceUserToRoomRelation(membership);
    // Of room 2 only message 2 was read, so 1999 are unread once Ann is back.
    EXPECT_EQ(messages()->unreadTextMessageCount(AnnsId, 2), MessageCount / RoomCount - 1);
    expectAgreement();
}

TEST_F(LongHistoryTest, whatIsUnreadIsLoadedForAllWhoWaitAtOnce)
{
    ASSERT_FALSE(messages()->preloadUnreadTextMessages(m_ann.m_userId));
    ASSERT_FALSE(messages()->preloadUnreadTextMessages(m_bob.m_userId));
    while (!messages()->preloadUnreadTextMessages(m_ann.m_userId)) {
    }

    constexpr qint64 LastRoomId = RoomCount;
    constexpr qint64 BobsUnreadCount = MessageCount / RoomCount;
    // From here only memory can know of room 5, so the full count shows that the slices asked for
    // by Ann were loaded for Bob too.
    uncached()->textMessageDao()->deleteTextMessagesByRoomId(LastRoomId);
    EXPECT_EQ(messages()->unreadTextMessageCount(m_bob.m_userId, LastRoomId), BobsUnreadCount);
}

TEST_F(LongHistoryTest, loadingADiscussionChartMissesNoWriteBetweenItsSlices)
{
    constexpr qint64 RoomId = 1;
    // Two of three are replies to message 1 and the third stands alone. Room 1 now has 12000
    // messages.
    for (qint64 id = 1; id <= MessageCount; ++id)
        messages()->insertTextMessage(makeMessage(MessageCount + id, 1, RoomId, "Indeed", id % 3 ? 1 : 0));
    cache()->clearCache();
    ASSERT_FALSE(messages()->preloadDiscussionChart(RoomId));

    const qint64 last = 2 * MessageCount;
    for (const qint64 id : {qint64(6), qint64(11), last - 1, last})
        messages()->deleteTextMessageByTextMessageId(id);
    // 6 stood alone before and 20000 answered message 1; both come back as replies to 16. 20001
    // then answers a reply.
    messages()->insertTextMessage(makeMessage(6, 1, RoomId, "Again", 16));
    messages()->insertTextMessage(makeMessage(last, 1, RoomId, "Again", 16));
    messages()->insertTextMessage(makeMessage(last + 1, 1, RoomId, "To a reply", last));
    messages()->insertTextMessage(makeMessage(last + 2, 1, RoomId));

    while (!messages()->preloadDiscussionChart(RoomId)) {
    }
    expectAgreement();

    cache()->clearCache();
    // This time the chart is asked for when only its first slice has been read, and the answer
    // must be whole all the same.
    ASSERT_FALSE(messages()->preloadDiscussionChart(RoomId));
    expectAgreement();
}

TEST_F(LongHistoryTest, manyDeletionsInARowReachEveryList)
{
    for (qint64 i = 1; i <= 200; ++i)
        messages()->insertTextMessage(makeMessage(MessageCount + i, 2, 1, "Indeed", i % 2 ? 1 : 6));
    // Brings the lists into memory. Without this they would be read afresh after the deletions,
    // and nothing would show whether a deletion reaches them.
    expectAgreement();

    // All replies to the first message and half of those to the other, and a stretch out of every room.
    for (qint64 i = 1; i <= 200; ++i) {
        // Odd numbers answer message 1 and even ones message 6, so 50 of the 100 replies to 6
        // remain.
        if (i % 4 != 0)
            messages()->deleteTextMessageByTextMessageId(MessageCount + i);
    }
    // 500 ids in a row take 100 messages from each of the five rooms.
    for (qint64 id = 5'000; id < 5'500; ++id)
        messages()->deleteTextMessageByTextMessageId(id);
    // It was Bob's and comes back as Ann's, so the counts by user must change too.
    messages()->insertTextMessage(makeMessage(5'001, 1, 1));

    expectAgreement();
}
