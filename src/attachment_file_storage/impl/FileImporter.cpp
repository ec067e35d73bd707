/*
 * Brings a file from a local path into the attachment storage. start opens the source and writes a
 * note; after the commit, copy links or copies the content on a pool thread, and onCopyEnded hands
 * the file to AttachmentVerifier or marks the upload as failed. An Import object carries the data
 * along this way and reports through end. The note lasts from start to onCopyEnded, so that
 * failInterrupted can find what a stopped server has left behind.
 */
#include "attachment_file_storage/impl/FileImporter.h"

#include "attachment_file_storage/impl/AttachmentFileRemover.h"
#include "attachment_file_storage/impl/AttachmentStorageUtil.h"
#include "attachment_file_storage/impl/AttachmentVerifier.h"
#include "common/CommitQueue.h"
#include "common/files/DiskSpace.h"
#include "common/files/FileUtil.h"
#include "engine/DatabaseFailure.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/settings/LocalDataItemEngine.h"
#include "serialization/ArgReader.h"
#include "tasks/RunOnPool.h"

#include <QDebug>
#include <QFileInfo>
#include <QPointer>
#include <QScopeGuard>

#include <fcntl.h>
#include <stop_token>
#include <unistd.h>

namespace {

constexpr int ThreadCount = 4;

// Its data is the attachment's id.
constexpr auto NoteType = LocalDataItemDataType::FileToImport;

// Gives the file a second name, which fails between two volumes. It goes by the descriptor, since the first
// name may be another file's by now.
bool linkFile(const QFile* source, const QString& path)
{
    // This path is a symbolic link, which linkat follows only with AT_SYMLINK_FOLLOW. If the
    // target name exists, linkat fails.
    const QByteArray from = "/proc/self/fd/" + QByteArray::number(source->handle());
    return AttachmentStorageUtil::createFile(path, [&] {
        return ::linkat(AT_FDCWD, from, AT_FDCWD, QFile::encodeName(path), AT_SYMLINK_FOLLOW) == 0;
    });
}

// Overwrites nothing, and leaves nothing behind unless it succeeds.
bool copyFile(QFile* source, const QString& path, const std::stop_token& stop)
{
    std::unique_ptr<QFile> target;
    const auto create = [&] {
        target = FileUtil::open(path, QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered);
        return target != nullptr;
    };
    // NewOnly fails if the name is taken. Returning here keeps that other file from the deletion
    // below.
    if (!AttachmentStorageUtil::createFile(path, create))
        return false;

    QByteArray piece(AttachmentStorageUtil::WriteSize, Qt::Uninitialized);
    // Asked before each piece, for what is still to be copied, since others may fill the disk
    // meanwhile.
    while (!stop.stop_requested() && hasDiskSpaceFor(source->size() - source->pos(), path)) {
        const qint64 size = source->read(piece.data(), piece.size());
        if (size == 0)
            return true;
        if (size < 0 || target->write(piece.data(), size) != size) {
            qCritical() << "Cannot copy file to:" << path << ";"
                        << (size < 0 ? source : target.get())->errorString();
            break;
        }
    }
    AttachmentStorageUtil::deleteFile(path);
    return false;
}

} // namespace

// One file on its way. It deletes itself at the end.
class FileImporter::Import : public QObject
{
public:
    using QObject::QObject;
    // The copy runs on another thread and does not end with this object; its token makes it stop
    // before the next piece.
    ~Import() override { copying.request_stop(); }

    // The receiver gets a turn of its own, in which it may go on to the next file, or throw.
    void end(ImportResult result)
    {
        isOver = true;
        const auto tell = [this, result] {
            // Comes first, so that a receiver that throws does not keep the object alive.
            deleteLater();
            if (context)
                receiver(result);
        };
        QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection);
    }

    qint64 attachmentId = 0;
    std::optional<qint64> noteId;
    std::shared_ptr<QFile> source; // open, so that its name may go
    ImportSource use = ImportSource::NeededAgain;
    QPointer<QObject> context;
    Receiver receiver;
    std::stop_source copying;
    bool isBeingVerified = false;
    bool isOver = false;
};

FileImporter::FileImporter(const QString& rootDir, Engine* engine, AttachmentVerifier* verifier,
                           AttachmentFileRemover* remover)
    : m_rootDir(rootDir),
      m_engine(engine),
      m_verifier(verifier),
      m_remover(remover)
{
    m_threads.setObjectName("FileImporter");
    m_threads.setMaxThreadCount(ThreadCount);
}

FileImporter::~FileImporter()
{
    // Done here because QObject would delete the children only after the members, m_threads among
    // them. That pool waits for running copies when it is destroyed, so they must be told to stop
    // first. The list is copied, as each deletion changes children().
    qDeleteAll(QObjectList(children()));
}

void FileImporter::failInterrupted()
{
    AttachmentEngine* attachments = m_engine->attachmentEngine();
    LocalDataItemEngine* notes = m_engine->localDataItemEngine();
    for (const LocalDataItem& note : notes->localDataItemsByDataType(NoteType, -1)) {
        const qint64 attachmentId = ArgReader(note.m_data).nextInt64();
        const Attachment attachment = attachments->findAttachmentByAttachmentId(attachmentId);
        const QString path = AttachmentStorageUtil::attachmentFilePathName(attachmentId, m_rootDir);
        catchDatabaseFailure(m_engine, [&] {
            // A file of the full size stays, and so does the state, from which
            // AttachmentVerifier::resumeInterrupted can go on. A missing file has size 0 and
            // passes here for an empty attachment, so the next condition asks whether it exists.
            if (attachment.isNull() || QFileInfo(path).size() != attachment.m_fileSize)
                AttachmentStorageUtil::deleteFile(path);
            if (!attachment.isNull() && !QFileInfo::exists(path))
                attachments->updateAttachmentState(attachmentId,
                                                   AttachmentState::UploadFromClientToServerFailed);
            // In the same block as the state: if the database throws before this, the note is
            // still there for the next start.
            notes->deleteLocalDataItemByLocalDataItemId(note.m_localDataItemId);
        });
    }
}

void FileImporter::start(qint64 attachmentId, const QString& sourcePath, ImportSource use, QObject* context,
                         Receiver receiver)
{
    auto* file = new Import(this);
    file->attachmentId = attachmentId;
    // A null pointer is let through: the work then returns false, and the import ends as a failed
    // copy.
    file->source = FileUtil::open(sourcePath, QIODevice::ReadOnly | QIODevice::Unbuffered);
    file->use = use;
    file->context = context;
    file->receiver = std::move(receiver);

    // Queued, since a destructor is no place for the database to throw.
    connect(
        context, &QObject::destroyed, file, [this, file] { abandon(file); }, Qt::QueuedConnection);

    // A stop of the server must not leave the upload in progress for ever.
    catchDatabaseFailure(m_engine, [&] {
        ArgList args;
        args.appendInt64(attachmentId);
        file->noteId = m_engine->localDataItemEngine()->createLocalDataItem(NoteType, args.data());
    });

    // If the commit fails and the server is restarted, another attachment gets this id, and would find the
    // file.
    m_engine->commitQueue()->afterCommit(
        file, [this, file] { copy(file); }, [file] { file->end(ImportResult::CopyFailed); });
}

void FileImporter::copy(Import* file)
{
    const QString path = AttachmentStorageUtil::attachmentFilePathName(file->attachmentId, m_rootDir);
    auto work = [source = std::move(file->source), use = file->use, path, stop = file->copying.get_token()] {
        // Only a spent source may share its content with the attachment through a link. One that
        // is needed again could be changed later, so it is copied, as is a spent one that cannot
        // be linked.
        return source
               && ((use == ImportSource::Spent && linkFile(source.get(), path))
                   || copyFile(source.get(), path, stop));
    };
    const auto goOn = [this, file](std::optional<bool> isCopied) {
        onCopyEnded(file, isCopied.value_or(false));
    };
    runOnPool(file, std::move(work), goOn, &m_threads);
}

void FileImporter::onCopyEnded(Import* file, bool isCopied)
{
    ImportResult failure = ImportResult::CopyFailed;
    // Covers every way out, a throwing database included, except the one where the verifier takes
    // over and its receiver calls end.
    auto unlessHandedOn = qScopeGuard([&] { file->end(failure); });

    if (file->noteId)
        m_engine->localDataItemEngine()->deleteLocalDataItemByLocalDataItemId(*file->noteId);
    AttachmentEngine* attachments = m_engine->attachmentEngine();
    const Attachment attachment = attachments->findAttachmentByAttachmentId(file->attachmentId);
    if (attachment.isNull()) {
        m_remover->removeAfterCommit({file->attachmentId}); // the copy may have come after the removal
        failure = ImportResult::AttachmentDeleted;
    } else if (!isCopied || !file->context) {
        // A link cannot be stopped halfway, so a context that has gone counts as a failure even if
        // the content has arrived.
        attachments->updateAttachmentState(file->attachmentId,
                                           AttachmentState::UploadFromClientToServerFailed);
    } else {
        m_verifier->verify(attachment, MissingChecksum::IsTakenFromFile,
                           [file](ImportResult result) { file->end(result); });
        file->isBeingVerified = true;
        unlessHandedOn.dismiss();
    }
}

void FileImporter::abandon(Import* file)
{
    // A stopped copy returns false and ends through onCopyEnded. During the verification, fail has
    // the verifier call the receiver, which leads to end. Once the import is over, its result
    // stands.
    if (!file->isBeingVerified)
        file->copying.request_stop();
    else if (!file->isOver)
        m_verifier->fail(file->attachmentId);
}
