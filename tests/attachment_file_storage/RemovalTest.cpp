// Files go with their attachments, whichever deletion takes those.
#include "client_server_protocol/messages/Rooms.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/settings/LocalDataItemEngine.h"
#include "engine/users/UserEngine.h"
#include "serialization/ArgList.h"
#include "support/LogCapture.h"
#include "support/server/AttachmentFixture.h"
#include "support/storage/FullDisk.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

struct Removal : AttachmentFixture
{
    // Leaves two files for one attachment, so that a deletion which forgets the thumbnail is
    // noticed.
    qint64 uploadWithThumbnail(TestClient& client, qint64 textMessageId)
    {
        const qint64 id = upload(client, textMessageId, "content");
        client.ask<SetAttachmentThumbnailRequest>(id, "thumbnail");
        EXPECT_EQ(fileCountOf(id), 2);
        return id;
    }

    int fileCountOf(qint64 id) const
    {
        // Adds two truth values: 2 means content and thumbnail, 1 means that one of them was left
        // behind.
        return QFile::exists(pathOf(id)) + QFile::exists(pathOf(id) + "_thumb.png");
    }
};

} // namespace

TEST_F(Removal, followsEveryKindOfDeletionAndSparesTheOthers)
{
    // Belongs to another message in another room, so none of the deletions below may touch it.
    const qint64 spared = uploadWithThumbnail(anns, messageId);
    const User admin = addAdmin("admin");
    TestClient& admins = logIn(admin);

    // The user's deletion has to come last, because each round writes its message as eve.
    const std::function<void(const Attachment&)> deletions[] = {
        [&](const Attachment& a) { admins.ask<DeleteAttachmentRequest>(a.m_attachmentId); },
        [&](const Attachment& a) { admins.ask<DeleteTextMessageRequest>(a.m_textMessageId); },
        [&](const Attachment& a) {
            // The end lies one millisecond after the creation, so the range covers the attachment
            // even if its end is exclusive: created at 5000, it runs from 0 to 5001.
            admins.ask<ClearChatHistoryRequest>(a.m_roomId, TimeRange(0, a.m_createdUtcMillis + 1));
        },
        [&](const Attachment& a) { admins.ask<DeleteRoomRequest>(a.m_roomId); },
        [&](const Attachment&) { engine()->userEngine()->deleteUserByUserId(eve.m_userId); },
    };
    for (const auto& deletion : deletions) {
        SCOPED_TRACE(&deletion - deletions);
        // A fresh room and message for each round, as the deletion may take the whole room.
        const TextMessage message = addTextMessage(eve, addPublicRoom({admin, eve}));
        const qint64 id = uploadWithThumbnail(eves, message.m_textMessageId);
        // Begins after the upload, so it holds what the deletion itself logs.
        const LogCapture log;
        deletion(stored(id));
        // Waits for the folder and not just for the file, so the thumbnail beside it must be gone
        // too.
        EXPECT_TRUE(waitUntil([&] { return !QFileInfo(pathOf(id)).dir().exists(); }));
        const bool isUserGone = engine()->userEngine()->findUserByUserId(eve.m_userId).isNull();
        // Of these deletions, the user's is the one that logs the line for the file. In the other
        // rounds the line must be absent.
        EXPECT_EQ(log.contains(QString("Attachment file deleted for attachmentId: %1").arg(id)), isUserGone);
    }
    EXPECT_EQ(fileCountOf(spared), 2);
}

TEST_F(Removal, takesLargeFilesAndTheLastFolderTooWhichTheNextUploadBringsBack)
{
    const qint64 id = uploadWithThumbnail(anns, messageId);
    // Replaces the short content by a huge file, whose removal may take longer than that of a few
    // bytes.
    makeFileOfZeros(id, EndlessSize);
    anns.ask<DeleteAttachmentRequest>(id);
    EXPECT_TRUE(waitUntil([&] { return !hasAnyFiles(); }));
    // No folder is left at this point, so the upload has to create the path anew.
    EXPECT_EQ(download(bobs, upload(anns, messageId, "next")), "next");
}

TEST_F(Removal, isMadeUpForAtTheStartIfTheServerWasStoppedTooSoon)
{
    const std::function<void(const Attachment&)> deletions[] = {
        [&](const Attachment& a) { attachments()->deleteAttachmentByAttachmentId(a.m_attachmentId); },
        [&](const Attachment& a) {
            EXPECT_TRUE(engine()->textMessageEngine()->deleteTextMessageByTextMessageId(a.m_textMessageId));
        },
        [&](const Attachment& a) { engine()->roomEngine()->deleteRoomByRoomId(a.m_roomId); },
    };
    const QString folder = config().m_attachmentsDir;
    for (const auto& deletion : deletions) {
        SCOPED_TRACE(&deletion - deletions);
        // Logs in again in each round, because the round before has restarted the server.
        TestClient& client = logIn(ann);
        const qint64 textMessageId = addTextMessage(ann, addPublicRoom({ann})).m_textMessageId;
        const qint64 first = uploadWithThumbnail(client, textMessageId);
        // The first deletion takes a single attachment, so the files of a second one would rightly
        // stay and the wait below would fail. The other two take the message or the room and must
        // cover both attachments.
        if (&deletion != deletions)
            uploadWithThumbnail(client, textMessageId);

        // With the folder renamed, the removal finds no file at the known paths before the server
        // stops. It has to be back in place before restart(), which then must remember what was to
        // be removed.
        ASSERT_TRUE(QDir().rename(folder, folder + "-out-of-reach"));
        deletion(stored(first));
        stop();
        ASSERT_TRUE(QDir().rename(folder + "-out-of-reach", folder));
        restart();
        EXPECT_TRUE(waitUntil([&] { return !hasAnyFiles(); }));
    }
}

TEST_F(Removal, isNotedOnceForAllFilesOfAMessageUntilALaterDeletion)
{
    // The three attachments are records without files, which is enough to make the deletion leave
    // a note.
    const auto deleteMessage = [&] {
        const qint64 textMessageId = addTextMessage(ann, room).m_textMessageId;
        for (const char* fileName : {"first", "second", "third"})
            attachments()->createAttachment(textMessageId, fileName, 1);
        anns.ask<DeleteTextMessageRequest>(textMessageId);
    };
    // The notes are kept in the database, which is how a removal outlives a stop of the server.
    const auto notes = [&] {
        return engine()->localDataItemEngine()->localDataItemsByDataType(LocalDataItemDataType::FilesToRemove,
                                                                         /*limit=*/-1);
    };
    deleteMessage();
    // One message with three attachments leaves one note and not three.
    ASSERT_EQ(notes().size(), 1);
    const qint64 firstId = notes().first().m_localDataItemId;
    // A note is not dropped as soon as its files are gone but on a later deletion, so the wait
    // goes on deleting until the first note has made way for a newer one. Each deletion leaves a
    // note itself, so the list is not empty when first() is called.
    EXPECT_TRUE(waitUntil([&] {
        deleteMessage();
        return notes().first().m_localDataItemId != firstId;
    }));
}

TEST_F(Removal, sparesAtTheStartWhatTheDatabaseHasKept)
{
    const qint64 id = uploadWithThumbnail(anns, messageId);
    // Forges a note that names an attachment which still exists. The start must compare the note
    // with the records before it removes a file.
    ArgList note;
    note.appendInt64List(FlatSet<qint64>{id});
    engine()->localDataItemEngine()->createLocalDataItem(LocalDataItemDataType::FilesToRemove, note.data());
    restart();
    EXPECT_EQ(fileCountOf(id), 2);
}

TEST_F(Removal, waitsForTheCommitAndIsOffWhenThatFails)
{
    const qint64 id = uploadWithThumbnail(anns, messageId);
    // Deletes the record without a commit yet, so the files must still be there.
    attachments()->deleteAttachmentByAttachmentId(id);
    EXPECT_EQ(fileCountOf(id), 2);
    {
        const FullDisk fullDisk;
        // The failed commit is rolled back, which shows in the record being there again.
        ASSERT_TRUE(waitUntil([&] { return !stored(id).isNull(); }));
    }
    // This commit succeeds, as the disk has room again after the block. A removal still pending
    // from the failed commit would be carried out now and take the files of a living attachment.
    anns.ask<RenameAttachmentRequest>(id, "a later commit");
    EXPECT_EQ(fileCountOf(id), 2);
    EXPECT_EQ(download(bobs, id), "content");
}
