/*
 * Hands each request about an attachment to the part that carries it out. Sizes, reads and
 * thumbnails become small functions, queued under the attachment's id and later run on its
 * AttachmentFile. Uploaded chunks go to ChunkedUploads and whole files to FileImporter, which
 * share one verifier. setAttachment alone writes at once, past the queue.
 */
#include "attachment_file_storage/AttachmentFileStorage.h"

#include "attachment_file_storage/impl/AttachmentFile.h"
#include "attachment_file_storage/impl/AttachmentFilePool.h"
#include "attachment_file_storage/impl/AttachmentFileRemover.h"
#include "attachment_file_storage/impl/AttachmentStorageUtil.h"
#include "attachment_file_storage/impl/AttachmentUploadProgressEventSender.h"
#include "attachment_file_storage/impl/AttachmentVerifier.h"
#include "attachment_file_storage/impl/ChunkedUploads.h"
#include "attachment_file_storage/impl/FileImporter.h"
#include "attachment_file_storage/impl/FileJobQueue.h"
#include "common/files/FileUtil.h"
#include "engine/Engine.h"

#include <QFileInfo>

using namespace AttachmentStorageUtil;
using client_server_protocol::AppendAttachmentChunkError;

namespace {

// Nothing for a missing file or a directory, which keeps both apart from an empty file, whose size
// is 0.
std::optional<qint64> sizeOfFile(const QString& path)
{
    const QFileInfo info(path);
    return info.isFile() ? std::optional(info.size()) : std::nullopt;
}

} // namespace

// C++ initialises these in the order of their declaration and destroys them in reverse. Each part
// takes pointers only to parts above it, as uploads does to jobs, verifier and progressSender, so
// what it points to outlives it. A new part belongs below all that it uses.
struct AttachmentFileStorage::Members
{
    Members(const QString& rootDir, Engine* engine, const ConnectionSelector* selector)
        : files(rootDir),
          jobs(&files),
          progressSender(selector),
          verifier(rootDir, engine, &progressSender),
          uploads(engine, &jobs, &verifier, &progressSender),
          remover(engine, &files, &jobs, &verifier),
          importer(rootDir, engine, &verifier, &remover)
    {
    }

    AttachmentFilePool files;
    FileJobQueue jobs;
    AttachmentUploadProgressEventSender progressSender;
    AttachmentVerifier verifier;
    ChunkedUploads uploads;
    AttachmentFileRemover remover;
    FileImporter importer;
};

AttachmentFileStorage::AttachmentFileStorage(const QString& attachmentsDir, Engine* engine,
                                             const ConnectionSelector* selector)
    : m_members(std::make_unique<Members>(attachmentsDir, engine, selector))
{
    // Leftovers of the last run are taken up here, before a caller can make its first request.
    m_members->remover.resumeInterrupted();
    m_members->importer.failInterrupted();
    m_members->verifier.resumeInterrupted();
}

AttachmentFileStorage::~AttachmentFileStorage() = default;

QString AttachmentFileStorage::attachmentFilePathName(qint64 attachmentId) const
{
    return m_members->files.pathOf(attachmentId);
}

void AttachmentFileStorage::appendAttachmentChunk(qint64 attachmentId, qint64 offset, const QByteArray& data,
                                                  Receiver<AppendAttachmentChunkError> receiver)
{
    m_members->uploads.append(attachmentId, offset, data, receiver);
}

void AttachmentFileStorage::attachmentChunk(qint64 attachmentId, qint64 offset, qint64 length,
                                            Receiver<std::optional<QByteArray>> receiver)
{
    // Captures by value, since the job may run when this call has long returned. Unlike the other
    // jobs it needs a non-const file: reading may open it and moves its position.
    const auto read = [offset, length](AttachmentFile& file) {
        return file.readAttachmentChunk(offset, length);
    };
    m_members->jobs.enqueue(attachmentId, read, std::move(receiver));
}

void AttachmentFileStorage::attachmentFileSize(qint64 attachmentId, Receiver<std::optional<qint64>> receiver)
{
    // Asks the file system by path, so that a mere question for the size does not open the
    // attachment's file.
    const auto measure = [](const AttachmentFile& file) { return sizeOfFile(file.path()); };
    m_members->jobs.enqueue(attachmentId, measure, std::move(receiver));
}

void AttachmentFileStorage::attachmentThumbnailSize(qint64 attachmentId,
                                                    Receiver<std::optional<qint64>> receiver)
{
    const auto measure = [](const AttachmentFile& file) {
        return sizeOfFile(thumbnailFilePathName(file.path()));
    };
    m_members->jobs.enqueue(attachmentId, measure, std::move(receiver));
}

void AttachmentFileStorage::attachmentThumbnail(qint64 attachmentId,
                                                Receiver<std::optional<QByteArray>> receiver)
{
    const auto read = [](const AttachmentFile& file) {
        const QString path = thumbnailFilePathName(file.path());
        const std::optional<qint64> size = sizeOfFile(path);
        QByteArray data;
        // The order of the conditions matters: size is dereferenced only if there is a file, and a
        // file above the limit is never loaded into memory. One of exactly MaxThumbnailSize still
        // passes.
        return size && *size <= MaxThumbnailSize && FileUtil::readAll(path, &data) ? std::optional(data)
                                                                                   : std::nullopt;
    };
    m_members->jobs.enqueue(attachmentId, read, std::move(receiver));
}

void AttachmentFileStorage::setAttachmentThumbnail(qint64 attachmentId, const QByteArray& data,
                                                   Receiver<bool> receiver)
{
    // Holds its own QByteArray, because the caller's reference may be gone when the job runs.
    const auto write = [data](const AttachmentFile& file) {
        // The same limit as in attachmentThumbnail, so a thumbnail accepted here is not refused
        // for its size there. Data above it gives false before any file is touched.
        return data.size() <= MaxThumbnailSize && replaceFile(thumbnailFilePathName(file.path()), data);
    };
    m_members->jobs.enqueue(attachmentId, write, std::move(receiver));
}

void AttachmentFileStorage::importAttachment(qint64 attachmentId, const QString& sourcePath, QObject* context,
                                             Receiver<ImportResult> receiver, ImportSource use)
{
    m_members->importer.start(attachmentId, sourcePath, use, context, std::move(receiver));
}

bool AttachmentFileStorage::setAttachment(qint64 attachmentId, const QByteArray& data)
{
    // Runs on the calling thread and outside the job queue, so it has no fixed order with jobs
    // that wait for the same attachment.
    return writeFile(attachmentFilePathName(attachmentId), data);
}
