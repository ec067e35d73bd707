#include "StorageFixture.h"

#include "storage/AttachmentDownloadTaskDao.h"
#include "storage/AttachmentUploadTaskDao.h"

using testing::ElementsAre;

namespace {

struct Attachments : StorageFixture
{
    AttachmentDao* dao() const { return storage->attachmentDao(); }
    Ids storedIds() const { return dao()->selectAttachmentsByAttachmentIds({1, 2, 3, 4, 5}).ids(); }

    TextMessage annInLobby = addMessage(storage.get(), ann, lobby);
    TextMessage bobInLobby = addMessage(storage.get(), bob, lobby);
    TextMessage annInAttic = addMessage(storage.get(), ann, attic);
    Attachment first = addAttachment(storage.get(), annInLobby);
    Attachment second = addAttachment(storage.get(), annInLobby);
    Attachment third = addAttachment(storage.get(), bobInLobby);
    Attachment fourth = addAttachment(storage.get(), annInAttic);
};

} // namespace

TEST_F(Attachments, areFoundByIdMessageAndAuthor)
{
    EXPECT_EQ(dao()->findAttachmentByAttachmentId(3), third);
    EXPECT_TRUE(dao()->findAttachmentByAttachmentId(5).isNull());
    EXPECT_THAT(dao()->selectAttachmentsByTextMessageId(1), ElementsAre(first, second));
    EXPECT_THAT(dao()->selectNextAttachments(1, 0, /*maxCount=*/1), ElementsAre(first));
    EXPECT_THAT(dao()->selectNextAttachments(1, 1, /*maxCount=*/9), ElementsAre(second));
    EXPECT_EQ(dao()->attachmentIdsByTextMessageIds({1, 3, 9}, /*maxCount=*/9), (Ids{1, 2, 4}));
    EXPECT_EQ(dao()->attachmentIdsByTextMessageIds({1, 3, 9}, /*maxCount=*/2), (Ids{1, 2}));
    EXPECT_THAT(dao()->selectAttachmentsByAttachmentIds({-1, 2, 4, 5}), ElementsAre(second, fourth));
    EXPECT_EQ(dao()->attachmentIdsByUserId(ann.m_userId), (Ids{1, 2, 4}));
    EXPECT_EQ(dao()->attachmentCount(), 4);
}

TEST_F(Attachments, anUpdateRewritesEveryFieldOfAStoredOneOnly)
{
    const auto changed = Attachment::of(1, 3, 2, AttachmentState::Initial, "new.png", 1LL << 40, "sum",
                                        AttachmentProperties::of(true), 5, 6);
    EXPECT_THROW(dao()->insertAttachment(changed), DataLayerException);
    dao()->updateAttachment(changed);
    dao()->updateAttachment(makeAttachment(5, annInLobby));

    EXPECT_THAT(dao()->selectAttachmentsByAttachmentIds({1, 2, 5}), ElementsAre(changed, second));
    EXPECT_THAT(
        query("SELECT TEXT_MESSAGE_ID, ROOM_ID, FILE_NAME, FILE_SIZE, FILE_CHECKSUM, CREATED_UTC_MILLIS "
              "FROM ATTACHMENT WHERE ATTACHMENT_ID = 1"),
        ElementsAre("3|2|new.png|1099511627776|sum|5"));
}

// Like the name of a room.
TEST_F(Attachments, keepAZeroCharacterInTheirNames)
{
    const QString name = QString("a%1b").arg(QChar('\0'));
    first.m_fileName = name;
    dao()->updateAttachment(first);
    EXPECT_EQ(dao()->findAttachmentByAttachmentId(1), first);

    lobby.m_roomName = name;
    storage->roomDao()->insertOrReplaceRoom(lobby);
    EXPECT_EQ(storage->roomDao()->findRoomByRoomId(lobby.m_roomId), lobby);
}

TEST_F(Attachments, eachDeleteTakesItsOwnOnly)
{
    const auto idsLeftBy = [&](void (AttachmentDao::*remove)(qint64), qint64 id) {
        (dao()->*remove)(id);
        const Ids ids = storedIds();
        for (const Attachment& attachment : {first, second, third, fourth}) {
            if (!ids.contains(attachment.m_attachmentId))
                dao()->insertAttachment(attachment);
        }
        return ids;
    };
    EXPECT_EQ(idsLeftBy(&AttachmentDao::deleteAttachmentByAttachmentId, 1), (Ids{2, 3, 4}));
    EXPECT_EQ(idsLeftBy(&AttachmentDao::deleteAttachmentsByTextMessageId, 1), (Ids{3, 4}));
    EXPECT_EQ(idsLeftBy(&AttachmentDao::deleteAttachmentsByRoomId, 1), Ids{4});
    EXPECT_EQ(idsLeftBy(&AttachmentDao::deleteAttachmentsByUserId, 1), Ids{3});
    dao()->deleteAttachmentsByAttachmentIds({1, 3, 9});
    EXPECT_EQ(storedIds(), (Ids{2, 4}));
}

TEST_F(Attachments, aRoomIsSynchronisedByIdsAndTimes)
{
    const EntityIdToLastModifiedMap all{{1, 1001}, {2, 2001}, {3, 3001}};
    EXPECT_EQ(dao()->attachmentIdToLastModifiedMap(1), all);
    EXPECT_EQ(dao()->attachmentIdToLastModifiedMap(1, EntityIdRange::of(2, 4)).entityIds(), (Ids{2, 3}));
    EXPECT_EQ(dao()->attachmentIdToLastModifiedMap(1, EntityIdRange::of(1, 2)).entityIds(), (Ids{1, 2}));
    EXPECT_TRUE(dao()->attachmentIdToLastModifiedMap(1, EntityIdRange()).isEmpty());
    for (const int pageSize : {-5, 1, 2, 3})
        EXPECT_EQ(dao()->attachmentSummaryChecksum(1, pageSize),
                  EntityPageList(all.paginate(pageSize)).calculateChecksum());
}

TEST_F(Attachments, haveOneTaskOfEachKindWhichHoldsThemInPlace)
{
    AttachmentUploadTaskDao* uploads = storage->attachmentUploadTaskDao();
    AttachmentDownloadTaskDao* downloads = storage->attachmentDownloadTaskDao();
    const auto upload = AttachmentUploadTask::of(1, "up", AttachmentUploadTaskState::Paused);
    const auto download = AttachmentDownloadTask::of(1, "down", AttachmentDownloadTaskState::Completed);
    uploads->insertOrReplaceAttachmentUploadTask(
        AttachmentUploadTask::of(1, "old", AttachmentUploadTaskState::Active));
    uploads->insertOrReplaceAttachmentUploadTask(upload);
    downloads->insertOrReplaceAttachmentDownloadTask(download);

    EXPECT_EQ(uploads->findAttachmentUploadTaskByAttachmentId(1), upload);
    EXPECT_THAT(uploads->selectAllAttachmentUploadTasks(), ElementsAre(upload));
    uploads->deleteAttachmentUploadTaskByAttachmentId(1);
    EXPECT_TRUE(uploads->findAttachmentUploadTaskByAttachmentId(1).isNull());

    EXPECT_THROW(dao()->deleteAttachmentByAttachmentId(1), DataLayerException);
    EXPECT_EQ(downloads->findAttachmentDownloadTaskByAttachmentId(1), download);
    EXPECT_THAT(downloads->selectAllAttachmentDownloadTasks(), ElementsAre(download));
    downloads->deleteAttachmentDownloadTaskByAttachmentId(1);
    EXPECT_NO_THROW(dao()->deleteAttachmentByAttachmentId(1));
}
