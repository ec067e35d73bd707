// Cache and database must never disagree. The same random writes go through a cache and into a second
// database that has none, and then both are asked everything.
#include "CacheFixture.h"
#include "RandomWrites.h"
#include "common/DataLayerException.h"
#include "storage/AttachmentDownloadTaskDao.h"
#include "storage/AttachmentUploadTaskDao.h"
#include "storage/ServerPropertyDao.h"
#include "support/storage/FullDisk.h"

// clang-format off
#define EXPECT_SAME(read) EXPECT_EQ(cache()->read, m_reference->read)
// clang-format on

namespace {

bool isAccepted(const RandomWrites::Write& write, Storage* storage)
{
    try {
        write(storage);
        return true;
    } catch (const DataLayerException&) {
        return false;
    }
}

auto fieldsOf(const IssueChart& chart)
{
    return std::tuple(chart.m_textMessageIdsByIssueStatus, chart.m_roomIds, chart.m_userIds,
                      chart.m_assigneesUserIds);
}

class AgreementTest : public CacheFixture, public testing::WithParamInterface<unsigned>
{
protected:
    AgreementTest()
    {
        const User ann = addUser(m_reference.get(), "ann");
        addRoom(m_reference.get(), {ann, addUser(m_reference.get(), "bob")});
    }

    // The reads in between leave ever different parts held for the next write to keep in step. The cache is
    // not cleared after a refused write: that must have changed nothing.
    void writeToBoth(int count)
    {
        for (int i = 0; i < count && !HasFailure(); ++i) {
            SCOPED_TRACE(++m_writeCount);
            const RandomWrites::Write write = m_random.next();
            const bool isStored = isAccepted(write, m_reference.get());
            EXPECT_EQ(isAccepted(write, cache()), isStored);
            m_storedCount += isStored;

            compareUser(m_random.pick(RandomWrites::UserCount));
            compareRoom(m_random.pick(RandomWrites::RoomCount));
            compareMessage(m_random.anyMessageId());
            compareAttachment(m_random.anyAttachmentId());
        }
    }

    // The first and the last id of each kind belong to nothing.
    void compareEverything()
    {
        compareTables();
        for (qint64 id = 0; id <= RandomWrites::UserCount + 1; ++id)
            compareUser(id);
        for (qint64 id = 0; id <= RandomWrites::RoomCount + 1; ++id)
            compareRoom(id);
        for (qint64 id = 0; id <= m_random.lastMessageId() + 1 && !HasFailure(); ++id)
            compareMessage(id);
        for (qint64 id = 0; id <= m_random.lastAttachmentId() + 1 && !HasFailure(); ++id)
            compareAttachment(id);
    }

    TemporaryStorage m_reference;
    RandomWrites m_random{GetParam(), m_reference.get()};
    int m_writeCount = 0;
    int m_storedCount = 0;

private:
    void compareTables()
    {
        EXPECT_SAME(userDao()->selectAllUsers());
        EXPECT_SAME(userDao()->selectUsersByAdminRole(true));
        EXPECT_SAME(userDao()->selectUsersByAdminRole(false));
        for (qint64 i = 1; i <= 2 * RandomWrites::UserCount; ++i)
            EXPECT_SAME(userDao()->findUserByUserName(QString("user%1").arg(i)));
        EXPECT_SAME(userDao()->findUserByUserName("ann"));
        EXPECT_SAME(userDao()->findUserByUserName("USER1"));
        EXPECT_SAME(roomDao()->selectAllRooms());
        EXPECT_SAME(userToRoomRelationDao()->selectAllUserToRoomRelations());
        EXPECT_SAME(textMessageDao()->selectAllTextMessageIds());
        EXPECT_SAME(textMessageDao()->textMessageCount());
        EXPECT_SAME(attachmentDao()->attachmentCount());
        EXPECT_SAME(attachmentUploadTaskDao()->selectAllAttachmentUploadTasks());
        EXPECT_SAME(attachmentDownloadTaskDao()->selectAllAttachmentDownloadTasks());
        for (const ServerPropertyType type : ServerPropertyType::all())
            EXPECT_SAME(serverPropertyDao()->findServerPropertyByServerPropertyType(type));
        compareIssues(IssueFilter());
    }

    void compareUser(qint64 userId)
    {
        SCOPED_TRACE("user " + std::to_string(userId));
        const qint64 roomId = m_random.pick(RandomWrites::RoomCount);
        EXPECT_SAME(userDao()->findUserByUserId(userId));
        EXPECT_SAME(userToRoomRelationDao()->selectUserToRoomRelationsByUserId(userId));
        EXPECT_SAME(userToRoomRelationDao()->findUserToRoomRelationByUserIdAndRoomId(userId, roomId));
        EXPECT_SAME(textMessageDao()->unreadTextMessagesSummaryByUserId(userId));
        EXPECT_SAME(textMessageDao()->unreadTextMessageCount(userId, roomId));
        EXPECT_SAME(textMessageDao()->lastTextMessageByUserIdAndRoomId(userId, roomId));
        EXPECT_SAME(textMessageDao()->selectTextMessageIdsByUserId(userId));
        EXPECT_SAME(textMessageDao()->selectTextMessageIdsByUserIdAndRoomId(userId, roomId));
        EXPECT_SAME(attachmentDao()->attachmentIdsByUserId(userId));

        // The one answer that is meant to differ.
        if (m_reference->userToRoomRelationDao()->selectUserToRoomRelationsByUserId(userId).isEmpty())
            EXPECT_TRUE(cache()->userToRoomRelationDao()->userIdsByMutualRooms(userId).isEmpty());
        else
            EXPECT_SAME(userToRoomRelationDao()->userIdsByMutualRooms(userId));
    }

    void compareRoom(qint64 roomId)
    {
        SCOPED_TRACE("room " + std::to_string(roomId));
        const FlatSet<qint64> roomIds = {roomId, m_random.pick(RandomWrites::RoomCount)};
        const auto range = EntityIdRange::of(m_random.anyMessageId(), m_random.anyMessageId());
        const TimeRange span(range.m_minEntityId * 1000, range.m_maxEntityId * 1000);

        EXPECT_SAME(roomDao()->findRoomByRoomId(roomId));
        EXPECT_SAME(userToRoomRelationDao()->selectUserToRoomRelationsByRoomId(roomId));
        EXPECT_SAME(userToRoomRelationDao()->selectUserToRoomRelationsByRoomIds(roomIds));
        EXPECT_SAME(textMessageDao()->textMessageIdToLastModifiedMap(roomId));
        EXPECT_SAME(textMessageDao()->textMessageIdToLastModifiedMap(roomId, range));
        EXPECT_SAME(textMessageDao()->discussionChartByRoomId(roomId));
        EXPECT_SAME(textMessageDao()->selectUserIdsWhoCreatedTextMessagesInRoom(roomId));
        EXPECT_SAME(textMessageDao()->textMessageCountByUserIdInRoom(roomId));
        EXPECT_SAME(textMessageDao()->topLevelTextMessageIdRangeByRoomIdAndCreatedTimeRange(roomId, span));
        EXPECT_SAME(textMessageDao()->lastTopLevelTextMessageInRoom(roomId));
        EXPECT_SAME(textMessageDao()->selectLatestTextMessagesInRoom(roomId, range.m_minEntityId, 2));
        EXPECT_SAME(
            textMessageDao()->selectTextMessagesByRoomIdsAndTextMessageType(roomIds, TextMessageType::Issue));
        EXPECT_SAME(attachmentDao()->attachmentIdToLastModifiedMap(roomId));
        EXPECT_SAME(attachmentDao()->attachmentIdToLastModifiedMap(roomId, range));
        for (const int pageSize : {3, int(m_random.pick(7)) - 2}) {
            EXPECT_SAME(textMessageDao()->textMessageSummaryChecksum(roomId, pageSize));
            EXPECT_SAME(attachmentDao()->attachmentSummaryChecksum(roomId, pageSize));
        }
        IssueFilter filter;
        filter.m_roomIds = {roomId};
        compareIssues(filter);
    }

    void compareMessage(qint64 id)
    {
        SCOPED_TRACE("message " + std::to_string(id));
        const FlatSet<qint64> ids = {id, m_random.anyMessageId()};
        EXPECT_SAME(textMessageDao()->findTextMessageByTextMessageId(id));
        EXPECT_SAME(textMessageDao()->selectTextMessagesByTextMessageIds(ids));
        EXPECT_SAME(attachmentDao()->selectAttachmentsByTextMessageId(id));

        const qint64 afterId = m_random.anyAttachmentId() - 1;
        EXPECT_SAME(attachmentDao()->selectNextAttachments(id, afterId, /*maxCount=*/2));

        AttachmentSet ofBoth;
        for (const qint64 each : ids) {
            for (const Attachment& attachment : attachments()->selectAttachmentsByTextMessageId(each))
                ofBoth.insert(attachment);
        }
        EXPECT_EQ(attachments()->attachmentIdsByTextMessageIds(ids, /*maxCount=*/1000), ofBoth.ids());
        EXPECT_EQ(attachments()->attachmentIdsByTextMessageIds(ids, 1).size(),
                  std::min<qsizetype>(1, ofBoth.size()));

        const TextMessage message = m_reference->textMessageDao()->findTextMessageByTextMessageId(id);
        const qint64 roomId = message.m_roomId;
        const qint64 parentId = message.m_parentTextMessageId;
        const int limit = int(m_random.pick(4)) - 2;
        EXPECT_SAME(textMessageDao()->selectPreviousTextMessagesInRoom(roomId, parentId, id, limit));
        EXPECT_SAME(textMessageDao()->selectNextTextMessagesInRoom(roomId, parentId, id, limit));
    }

    void compareAttachment(qint64 id)
    {
        SCOPED_TRACE("attachment " + std::to_string(id));
        const FlatSet<qint64> ids = {id, m_random.anyAttachmentId()};
        EXPECT_SAME(attachmentDao()->findAttachmentByAttachmentId(id));
        EXPECT_SAME(attachmentDao()->selectAttachmentsByAttachmentIds(ids));
        EXPECT_SAME(attachmentUploadTaskDao()->findAttachmentUploadTaskByAttachmentId(id));
        EXPECT_SAME(attachmentDownloadTaskDao()->findAttachmentDownloadTaskByAttachmentId(id));
    }

    void compareIssues(const IssueFilter& filter)
    {
        EXPECT_EQ(fieldsOf(messages()->issueChart(filter)),
                  fieldsOf(m_reference->textMessageDao()->issueChart(filter)));
    }
};

} // namespace

TEST_P(AgreementTest, holdsThroughRandomWritesAndRestarts)
{
    for (int round = 0; round < 12 && !HasFailure(); ++round) {
        writeToBoth(250);
        compareEverything();
        restart();
        EXPECT_GT(sizeOf("m_discussionChartCache"), 0) << "the snapshot was not loaded";

        // Every other time the next writes meet nothing but what the snapshot has brought.
        if (round % 2 == 0)
            compareEverything();
    }
    stop();
    EXPECT_TRUE(m_database.isIntact());
    EXPECT_GT(m_storedCount, m_writeCount / 2);
}

TEST_P(AgreementTest, holdsWhenACommitFailsAndTakesItsWritesWithIt)
{
    writeToBoth(300);
    cache()->commit();

    for (int i = 0; i < 100; ++i)
        isAccepted(m_random.next(), cache());
    {
        const FullDisk fullDisk;
        EXPECT_THROW(cache()->commit(), DataLayerException);
    }
    compareEverything();

    writeToBoth(100);
    restart();
    compareEverything();
    stop();
    EXPECT_TRUE(m_database.isIntact());
}

INSTANTIATE_TEST_SUITE_P(Seeds, AgreementTest, testing::Values(1u, 2u, 3u));
