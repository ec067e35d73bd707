/*
 * Takes attachments to the server and back over a TestClient, one awaited request at a time. An
 * upload creates the attachment, sets its checksum, sends the content and waits for the event that
 * tells how the verification ended; upload() does all of this in that order. A download asks for
 * chunks at growing offsets. The attachment id from the first step links all the later ones.
 */
#include "support/client/Transfers.h"

#include "common/Sha1.h"
#include "support/Require.h"

using namespace client_server_protocol;

qint64 beginUpload(TestClient& client, qint64 textMessageId, const QByteArray& content)
{
    return beginUpload(client, textMessageId, content.size(), Sha1::hash(content));
}

// Size and checksum are used as given, so a test can announce values that do not fit what it
// sends.
qint64 beginUpload(TestClient& client, qint64 textMessageId, qint64 fileSize, const QByteArray& checksum)
{
    const auto created =
        client.ask<CreateAttachmentRequest>(/*roomId=*/0, textMessageId, "file.bin", fileSize);
    const qint64 attachmentId = created.attachment().m_attachmentId;
    // The response is awaited, so the checksum request has been answered before a chunk goes out.
    client.ask<SetAttachmentFileChecksumRequest>(attachmentId, checksum);
    return attachmentId;
}

ChunkError sendChunk(TestClient& client, qint64 attachmentId, qint64 offset, const QByteArray& data)
{
    const auto response = client.ask<AppendAttachmentChunkRequest>(attachmentId, offset, data);
    require(response.attachmentId() == attachmentId, "A chunk has not been answered.");
    return response.result();
}

AttachmentState waitForVerdict(TestClient& client, qint64 attachmentId)
{
    // Relies on the order of the states: each one after the "in progress" state counts as a
    // verdict, good or bad. Events about other attachments do not match.
    const auto isVerdict = [&](const AttachmentChangedEvent& event) {
        return event.attachment().m_attachmentId == attachmentId
               && event.attachment().m_attachmentState.value()
                      > AttachmentState::ChecksumVerificationOnServerSideInProgress;
    };
    return client.waitFor<AttachmentChangedEvent>(isVerdict).attachment().m_attachmentState;
}

qint64 upload(TestClient& client, qint64 textMessageId, const QByteArray& content)
{
    const qint64 attachmentId = beginUpload(client, textMessageId, content);
    // The verdict is awaited only if the chunk was accepted, so a refused chunk fails at once.
    require(sendChunk(client, attachmentId, 0, content) == ChunkError::NoError
                && waitForVerdict(client, attachmentId)
                       == AttachmentState::ReadyForDownloadFromServerToClient,
            "An upload has failed.");
    return attachmentId;
}

QByteArray download(TestClient& client, qint64 attachmentId, qint32 chunkLength)
{
    QByteArray content;
    // The size so far is the next offset. With full chunks of 100,000, a file of 250,000 bytes is
    // asked for at 0, 100,000, 200,000 and 250,000, and the last, empty answer ends the loop.
    while (true) {
        const QByteArray chunk =
            client.ask<AttachmentChunkRequest>(attachmentId, content.size(), chunkLength).data();
        if (chunk.isEmpty())
            return content;
        content += chunk;
    }
}
