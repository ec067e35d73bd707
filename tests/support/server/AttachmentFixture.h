// What the tests of attachments stand on: Ann has written a message into a room that she shares with Bob, and
// Eve is a stranger to it. All are logged in.
#pragma once

#include "attachment_file_storage/AttachmentFileStorage.h"
#include "engine/attachments/AttachmentEngine.h"
#include "support/client/Transfers.h"
#include "support/server/ServerFixture.h"

#include <QDir>

class AttachmentFixture : public ServerFixture
{
protected:
    static constexpr AttachmentState Uploading = AttachmentState::UploadFromClientToServerInProgress;
    static constexpr AttachmentState UploadFailed = AttachmentState::UploadFromClientToServerFailed;
    static constexpr AttachmentState Verifying = AttachmentState::ChecksumVerificationOnServerSideInProgress;
    static constexpr AttachmentState Mismatch = AttachmentState::ChecksumVerificationOnServerSideMismatch;
    static constexpr AttachmentState VerificationFailed =
        AttachmentState::ChecksumVerificationOnServerSideFailed;
    static constexpr AttachmentState Ready = AttachmentState::ReadyForDownloadFromServerToClient;

    // Of a file that takes no room on the disk, and longer to hash than any test runs.
    static constexpr qint64 EndlessSize = qint64(1) << 40;

    AttachmentFixture() { settle(); }

    AttachmentEngine* attachments() const { return engine()->attachmentEngine(); }
    Attachment stored(qint64 attachmentId) const
    {
        return attachments()->findAttachmentByAttachmentId(attachmentId);
    }
    AttachmentState stateOf(qint64 attachmentId) const { return stored(attachmentId).m_attachmentState; }

    QString pathOf(qint64 attachmentId) const
    {
        return attachmentFileStorage()->attachmentFilePathName(attachmentId);
    }
    bool hasAnyFiles() { return QDir(config().m_attachmentsDir).exists(); }

    // Behind the server's back.
    void makeFileOfZeros(qint64 attachmentId, qint64 size) const
    {
        ASSERT_TRUE(attachmentFileStorage()->setAttachment(attachmentId, {})
                    && QFile::resize(pathOf(attachmentId), size));
    }

    const User ann = addUser("ann");
    const User bob = addUser("bob");
    const User eve = addUser("eve");
    const Room room = addPublicRoom({ann, bob});
    const qint64 messageId = addTextMessage(ann, room).m_textMessageId;

    TestClient& anns = logIn(ann);
    TestClient& bobs = logIn(bob);
    TestClient& eves = logIn(eve);
};
