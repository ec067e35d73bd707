/*
 * Passes upload progress on to the connections of the attachment's room. Chunks are held back
 * while a deadline for their attachment stands in the hash. sendAttachmentUploadProgressEvent
 * knows no such pause, and AttachmentVerifier calls it directly while it hashes.
 */
#include "attachment_file_storage/impl/AttachmentUploadProgressEventSender.h"

#include "client_server_protocol/messages/AttachmentTransfer.h"
#include "model/attachments/Attachment.h"
#include "server/sessions/ConnectionSelector.h"

namespace {

constexpr int PauseMs = 500;

} // namespace

void AttachmentUploadProgressEventSender::onAttachmentChunkAppended(const Attachment& attachment,
                                                                    qint64 numberOfUploadedBytes)
{
    const qint64 attachmentId = attachment.m_attachmentId;
    // Nothing more is to be held back after the last chunk, so its deadline goes too.
    if (numberOfUploadedBytes == attachment.m_fileSize) {
        m_pauseEndByAttachmentId.remove(attachmentId);
        return sendAttachmentUploadProgressEvent(attachment, numberOfUploadedBytes);
    }

    if (!m_pauseEndByAttachmentId.contains(attachmentId)) {
        m_pauseEndByAttachmentId.insert(attachmentId, QDeadlineTimer(PauseMs));
        sendAttachmentUploadProgressEvent(attachment, numberOfUploadedBytes);
    }
    // Goes over all attachments, not just this one, so that an upload broken off midway does not
    // keep its entry while others go on.
    m_pauseEndByAttachmentId.removeIf([](const auto& entry) { return entry.value().hasExpired(); });
}

void AttachmentUploadProgressEventSender::sendAttachmentUploadProgressEvent(const Attachment& attachment,
                                                                            qint64 numberOfBytesDone) const
{
    m_selector->connectionsByRoomId(attachment.m_roomId)
        .sendToAll(client_server_protocol::AttachmentUploadProgressEvent(attachment.m_attachmentId,
                                                                         numberOfBytesDone));
}
