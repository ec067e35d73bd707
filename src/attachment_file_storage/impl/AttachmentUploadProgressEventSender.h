// Tells the members of an attachment's room how far the server is with its file.
#pragma once

#include <QDeadlineTimer>
#include <QHash>

class ConnectionSelector;
struct Attachment;

class AttachmentUploadProgressEventSender
{
public:
    explicit AttachmentUploadProgressEventSender(const ConnectionSelector* selector) : m_selector(selector) {}

    // Sends at most twice a second for one attachment, but always for the complete file.
    void onAttachmentChunkAppended(const Attachment& attachment, qint64 numberOfUploadedBytes);

    void sendAttachmentUploadProgressEvent(const Attachment& attachment, qint64 numberOfBytesDone) const;

private:
    const ConnectionSelector* const m_selector;
    QHash<qint64, QDeadlineTimer> m_pauseEndByAttachmentId;
};
