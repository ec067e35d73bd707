// Files go with their attachments, whichever deletion takes those.
#include "client_server_protocol/messages/Rooms.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/settings/LocalDataItemEngine.h"
#include "engine/users/UserEngine.h"
#include "support/LogCapture.h"
#include "support/server/AttachmentFixture.h"
#include "support/storage/FullDisk.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

struct Removal : AttachmentFixture
{
    qint64 uploadWithThumbnail(TestClient& client, qint64 textMessageId)
    {
        const qint64 id = upload(client, textMessageId, "content");
        client.ask<SetAttachmentThumbnailRequest>(id, "thumbnail");
        EXPECT_EQ(fileCountOf(id), 2);
        return id;
    }

    int fileCountOf(qint64 id) const
    {
        return QFile::exists(pathOf(id)) + QFile::exists(pathOf(id) + "_thumb.png");
    }
};

} // namespace

TEST_F(Removal, followsEveryKindOfDeletionAndSparesTheOthers)
{
    const qint64 spared = uploadWithThumbnail(anns, messageId);
    const User admin = addAdmin("admin");
    TestClient& admins = logIn(admin);

    const std::function<void(const Attachment&)> deletions[] = {
        [&](const Attachment& a) { admins.ask<DeleteAttachmentRequest>(a.m_attachmentId); },
        [&](const Attachment& a) { admins.ask<DeleteTextMessageRequest>(a.m_textMessageId); },
        [&](const Attachment& a) {
            admins.ask<ClearChatHistoryRequest>(a.m_roomId, TimeRange(0, a.m_createdUtcMillis + 1));
        },
        [&](const Attachment& a) { admins.ask<DeleteRoomRequest>(a.m_roomId); },
        [&](const Attachment&) { engine()->userEngine()->deleteUserByUserId(eve.m_userId); },
    };
    for (const auto& deletion : deletions) {
        SCOPED_TRACE(&deletion - deletions);
        const TextMessage message = addTextMessage(eve, addPublicRoom({admin, eve}));
        const qint64 id = uploadWithThumbnail(eves, message.m_textMessageId);
        const LogCapture log;
        deletion(stored(id));
        EXPECT_TRUE(waitUntil([&] { return !QFileInfo(pathOf(id)).dir().exists(); }));
        const bool isUserGone = engine()->userEngine()->findUserByUserId(eve.m_userId).isNull();
        EXPECT_EQ(log.contains(QString("Attachment file deleted for attachmentId: %1").arg(id)), isUserGone);
    }
    EXPECT_EQ(fileCountOf(spared), 2);
}

TEST_F(Removal, takesLargeFilesAndTheLastFolderTooWhichTheNextUploadBringsBack)
{
    const qint64 id = uploadWithThumbnail(anns, messageId);
    makeFileOfZeros(id, EndlessSize);
    anns.ask<DeleteAttachmentRequest>(id);
    EXPECT_TRUE(waitUntil([&] { return !hasAnyFiles(); }));
    EXPECT_EQ(download(bobs, upload(anns, messageId, "next")), "next");
}

TEST_F(Removal, isMadeUpForAtTheStartIfTheServerWasStoppedTooSoon)
{
    uploadWithThumbnail(anns, messageId);
    uploadWithThumbnail(anns, messageId);
    const QString folder = config().m_attachmentsDir;
    ASSERT_TRUE(QDir().rename(folder, folder + "-out-of-reach"));
    engine()->roomEngine()->deleteRoomByRoomId(room.m_roomId);
    stop();
    ASSERT_TRUE(QDir().rename(folder + "-out-of-reach", folder));

    restart();
    EXPECT_TRUE(waitUntil([&] { return !hasAnyFiles(); }));

    // Its note goes with that of a later deletion.
    const auto oldestNoteId = [&] {
        return engine()
            ->localDataItemEngine()
            ->localDataItemsByDataType(LocalDataItemDataType::FilesToRemove, /*limit=*/1)
            .value(0)
            .m_localDataItemId;
    };
    const qint64 noteId = oldestNoteId();
    EXPECT_TRUE(waitUntil([&] {
        const Room next = addPublicRoom({ann});
        for (const char* fileName : {"first", "second"})
            attachments()->createAttachment(addTextMessage(ann, next).m_textMessageId, fileName, 1);
        engine()->roomEngine()->deleteRoomByRoomId(next.m_roomId);
        return oldestNoteId() != noteId;
    }));
}

TEST_F(Removal, waitsForTheCommitAndIsOffWhenThatFails)
{
    const qint64 id = uploadWithThumbnail(anns, messageId);
    attachments()->deleteAttachmentByAttachmentId(id);
    EXPECT_EQ(fileCountOf(id), 2);
    {
        const FullDisk fullDisk;
        ASSERT_TRUE(waitUntil([&] { return !stored(id).isNull(); }));
    }
    anns.ask<RenameAttachmentRequest>(id, "a later commit");
    EXPECT_EQ(fileCountOf(id), 2);
    EXPECT_EQ(download(bobs, id), "content");
}
