// No client can make the cache grow by what he names.
#include "CacheFixture.h"
#include "storage_cache/impl/StorageCacheUtil.h"
#include "storage_cache/impl/attachments/AttachmentHash.h"
#include "storage_cache/impl/messages/DiscussionChartCache.h"
#include "storage_cache/impl/shared/IdToLastModifiedCache.h"
#include "storage_cache/impl/shared/SummaryChecksumCache.h"

using namespace storage_cache_impl;

using LimitsTest = CacheFixture;

TEST(ExpiringCache, dropsWhatWasNotUsedForTheLongestTime)
{
    ExpiringCache<QString> cache(3);
    cache.insert(1, "one");
    cache.insert(2, "two");
    cache.insert(3, "three");
    // Finding 1 and writing 2 again both count as use, so the order from the oldest is 3, 1, 2 and
    // the fourth entry drops 3.
    cache.find(1);
    cache.insert(2, "TWO");
    EXPECT_EQ(cache.size(), 3);

    cache.insert(4, "four");
    EXPECT_EQ(cache.find(3), std::nullopt);
    EXPECT_EQ(cache.find(1), "one");
    EXPECT_EQ(cache.find(2), "TWO");
}

TEST_F(LimitsTest, messagesAndAttachmentsAreHeldUpToTheirNumber)
{
    // One message more than the hash holds, and below one attachment more than the 1024 of theirs,
    // so that both counts must stop at their limits.
    for (int i = 0; i < 10241; ++i) {
        const TextMessage message = addMessage(cache(), m_ann, m_room);
        messages()->findTextMessageByTextMessageId(message.m_textMessageId);
        if (i < 1025)
            attachments()->findAttachmentByAttachmentId(addAttachment(cache(), message).m_attachmentId);
    }
    EXPECT_EQ(sizeOf("m_textMessageHash"), 10240);
    EXPECT_EQ(sizeOf("m_hash"), 1024);

    // 2 MB in memory are the places of 128 ordinary messages.
    const TextMessage large = addMessage(cache(), m_ann, m_room, QString(1024 * 1024, 'x'));
    messages()->findTextMessageByTextMessageId(large.m_textMessageId);
    // The text's 1048576 characters take two bytes each, and the count falls to 10112: room is
    // reckoned by size as well as by number.
    EXPECT_EQ(sizeOf("m_textMessageHash"), 10240 - 128);
}

TEST_F(LimitsTest, idsThatBelongToNothingLeaveNothing)
{
    // The fixture has users 1 and 2 and room 1, so 100 to 109 name nothing, whether taken as
    // message, room, user or attachment. An unchanged text means that no size in it has grown.
    const QString before = m_cache->toString();
    for (qint64 id = 100; id < 110; ++id) {
        messages()->findTextMessageByTextMessageId(id);
        messages()->textMessageIdToLastModifiedMap(id);
        messages()->textMessageSummaryChecksum(id, 100);
        messages()->selectUserIdsWhoCreatedTextMessagesInRoom(id);
        messages()->discussionChartByRoomId(id);
        messages()->unreadTextMessagesSummaryByUserId(id);
        attachments()->findAttachmentByAttachmentId(id);
        attachments()->attachmentIdToLastModifiedMap(id);
        attachments()->attachmentSummaryChecksum(id, 100);
    }
    EXPECT_EQ(m_cache->toString(), before);
}

TEST_F(LimitsTest, theAttachmentsOfOnlySoManyMessagesAreKnown)
{
    // Unlike the questions in the test above, this one leaves an entry even for a message that
    // doesn't exist, so the number of entries needs a limit.
    for (qint64 id = 0; id <= AttachmentHash::MaxIndexedMessages; ++id)
        attachments()->selectAttachmentsByTextMessageId(id);
    EXPECT_EQ(sizeOf("m_textMessageIdToAttachmentIdsMap"), AttachmentHash::MaxIndexedMessages);
}

TEST_F(LimitsTest, checksumsAreHeldForThePageSizesThatWereUsedLast)
{
    IdToLastModifiedCache<TextMessage> maps(cache()->roomDao(),
                                            [](qint64) { return EntityIdToLastModifiedMap(); });
    SummaryChecksumCache checksums(cache()->roomDao(), &maps);
    // 1000 is asked for in each round and so stays among the last four used, though it was the
    // first. Of 1 to 50 only the last three are left.
    for (int pageSize = 1; pageSize <= 50; ++pageSize) {
        checksums.summaryChecksum(m_room.m_roomId, 1000);
        checksums.summaryChecksum(m_room.m_roomId, pageSize);
    }

    QList<qint64> pageSizes;
    ASSERT_TRUE(StorageCacheUtil::readEntries(checksums.toByteArray(), [&](qint64, QByteArrayView ofRoom) {
        // A room's value is itself a list of entries, this time keyed by page size.
        return StorageCacheUtil::readEntries(ofRoom, [&](qint64 pageSize, QByteArrayView) {
            pageSizes.append(pageSize);
            return true;
        });
    }));
    EXPECT_THAT(pageSizes, testing::UnorderedElementsAre(48, 49, 50, 1000));
}

TEST_F(LimitsTest, theSnapshotTakesTheLargestChartsThatFit)
{
    DiscussionChartCache charts(messages(), cache()->roomDao());
    // Rooms 2 to 6 get these in turn. 101 is over the limit alone and is passed over; 50 and 40
    // make 90, 30 more would make 120, and 5 still fits at 95. That leaves rooms 4, 5 and 6.
    for (const int percent : {101, 30, 50, 40, 5}) {
        DiscussionChart& chart = charts.get(addRoom(cache()).m_roomId);
        // The chart is a reference into the cache, so it can be filled without storing any
        // messages.
        for (qint64 id = 1; id <= DiscussionChartCache::MaxSavedMessages * percent / 100; ++id)
            chart.m_textMessageIdToCreatedUtcMillisMap.insert(id, 0);
    }

    QList<qint64> roomIds;
    ASSERT_TRUE(StorageCacheUtil::readEntries(charts.toByteArray(), [&](qint64 roomId, QByteArrayView) {
        roomIds.append(roomId);
        return true;
    }));
    EXPECT_THAT(roomIds, testing::ElementsAre(4, 5, 6));
}
