// The files of the attachments and their thumbnails. It takes uploads, verifies them, tells the room how far
// they are, and removes the files of whatever the engine has deleted. It does not decide who may.
//
// It belongs to the main thread, and leaves the waiting for the disk to threads of its own. What is asked of
// one attachment is done in the order of asking; the receiver gets the result on the main thread.
//
//     storage->attachmentThumbnail(attachmentId, [](const std::optional<QByteArray>& image) { ... });
#pragma once

#include "attachment_file_storage/ImportResult.h"
#include "client_server_protocol/messages/AttachmentTransfer.h"
#include "model/SizeLimits.h"

#include <functional>
#include <memory>
#include <optional>

class ConnectionSelector;
class Engine;
class QObject;

class AttachmentFileStorage
{
public:
    // Called once. Only the end of the storage or an exception drops it uncalled.
    template<class Result>
    using Receiver = std::function<void(const Result&)>;

    // What is left of a frame beside the other fields, and zlib's own bytes. A compressed request can bring
    // more, which would fit no frame on the way back.
    static constexpr qsizetype MaxThumbnailSize = ThumbnailLimit.max();

    // The directory is an absolute path, and need not exist. What the last run has left unfinished is made up
    // for: imports, verifications, and the removal of files.
    AttachmentFileStorage(const QString& attachmentsDir, Engine* engine, const ConnectionSelector* selector);
    ~AttachmentFileStorage();

    // Whether or not there is a file. It follows from the id alone.
    QString attachmentFilePathName(qint64 attachmentId) const;

    // Writes at the end of the file, or cuts the file back to the offset first. The last chunk starts the
    // verification, and one that fails makes the upload a failed one.
    void appendAttachmentChunk(qint64 attachmentId, qint64 offset, const QByteArray& data,
                               Receiver<client_server_protocol::AppendAttachmentChunkError> receiver);

    // Each gives nothing if there is no file or it cannot be read. A chunk is short at the end of the file.
    void attachmentChunk(qint64 attachmentId, qint64 offset, qint64 length,
                         Receiver<std::optional<QByteArray>> receiver);
    void attachmentFileSize(qint64 attachmentId, Receiver<std::optional<qint64>> receiver);
    void attachmentThumbnailSize(qint64 attachmentId, Receiver<std::optional<qint64>> receiver);
    void attachmentThumbnail(qint64 attachmentId, Receiver<std::optional<QByteArray>> receiver);

    // The attachment's record is left to the caller. The thumbnail so far stays if this one is too large or
    // cannot be written.
    void setAttachmentThumbnail(qint64 attachmentId, const QByteArray& data, Receiver<bool> receiver);

    // The upload of a file that is complete on this machine, for an attachment that has none yet: copies it,
    // then flushes and verifies the copy, with the states and progress events of any upload. An attachment
    // without a checksum gets that of the file.
    //
    // The source stays, and may be removed as soon as this returns. If the context is destroyed meanwhile,
    // the work stops, the attachment is marked as failed, and the receiver is not called.
    void importAttachment(qint64 attachmentId, const QString& sourcePath, QObject* context,
                          Receiver<ImportResult> receiver, ImportSource use = ImportSource::NeededAgain);

    // For made-up data: writes the whole file within the call, and neither flushes nor verifies it.
    [[nodiscard]] bool setAttachment(qint64 attachmentId, const QByteArray& data);

private:
    struct Members;

    const std::unique_ptr<Members> m_members;
};
