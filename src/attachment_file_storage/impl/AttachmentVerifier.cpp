/*
 * Hashes uploaded files in the background and stores in the attachment what comes of it. A
 * verification starts in begin, which puts it into m_verifications and runs a FileHashCalculator
 * as its child. The digest goes to conclude, which has storeVerdict choose the state and then
 * tells the receiver. The entry stays in the map until the verdict is committed. verify is the way
 * in for a new file, resumeInterrupted for those left by the last run.
 */
#include "attachment_file_storage/impl/AttachmentVerifier.h"

#include "attachment_file_storage/impl/AttachmentStorageUtil.h"
#include "attachment_file_storage/impl/AttachmentUploadProgressEventSender.h"
#include "common/CommitQueue.h"
#include "common/TimeUtil.h"
#include "engine/DatabaseFailure.h"
#include "engine/attachments/AttachmentEngine.h"
#include "tasks/FileHashCalculator.h"

#include <QDebug>
#include <QFileInfo>
#include <QTimer>

namespace {

constexpr int ThreadCount = 2;
// Compared with the declared size to choose the pool; exactly 32 MiB still counts as small.
constexpr qint64 MaxSmallFileSize = 32 * 1024 * 1024;
constexpr int RetryIntervalMs = 1000;

} // namespace

// The parent of its calculator and the context of its callbacks: all of them end with it.
struct AttachmentVerifier::Verification : QObject
{
    qint64 attachmentId = 0;
    QString path;
    MissingChecksum missingChecksum = MissingChecksum::IsMismatch;
    Receiver receiver;
};

AttachmentVerifier::AttachmentVerifier(const QString& rootDir, Engine* engine,
                                       const AttachmentUploadProgressEventSender* progressSender)
    : m_rootDir(rootDir),
      m_engine(engine),
      m_progressSender(progressSender)
{
    for (QThreadPool* threads : {&m_threadsForSmallFiles, &m_threadsForLargeFiles}) {
        threads->setObjectName("AttachmentVerifier");
        threads->setMaxThreadCount(ThreadCount);
    }
}

// Verification is a complete type only in this file, and the map's unique_ptr needs that to delete
// it.
AttachmentVerifier::~AttachmentVerifier() = default;

void AttachmentVerifier::resumeInterrupted()
{
    for (const Attachment& attachment : m_engine->attachmentEngine()->attachmentsByState(
             AttachmentState::ChecksumVerificationOnServerSideInProgress))
        resume(attachment);

    // The server may have been stopped when the last chunk was in the file, but not yet committed that the
    // upload is complete. The client finds all of its bytes here, and has none left to send.
    for (const Attachment& attachment : m_engine->attachmentEngine()->attachmentsByState(
             AttachmentState::UploadFromClientToServerInProgress))
        resume(attachment);
}

// Clients give the checksum before they send a file, and can go on with a broken upload. A browser does
// neither.
void AttachmentVerifier::resume(const Attachment& attachment)
{
    const bool hasChecksum = !attachment.m_fileChecksum.isEmpty();
    const bool isUploaded =
        attachment.m_attachmentState == AttachmentState::ChecksumVerificationOnServerSideInProgress;
    const QFileInfo file(AttachmentStorageUtil::attachmentFilePathName(attachment.m_attachmentId, m_rootDir));
    // isFile is needed because a missing file has size 0, which would match an empty attachment. A
    // file of the wrong size is still hashed if the upload was complete and there is a checksum to
    // compare with. Without one, the digest of a damaged file would become its checksum.
    if ((file.isFile() && file.size() == attachment.m_fileSize) || (isUploaded && hasChecksum))
        return begin(attachment, MissingChecksum::IsTakenFromFile, {});
    // With a checksum, a partial upload keeps its state, so that the client can send the rest.
    if (!hasChecksum) {
        catchDatabaseFailure(m_engine, [&] {
            m_engine->attachmentEngine()->updateAttachmentState(
                attachment.m_attachmentId, AttachmentState::UploadFromClientToServerFailed);
        });
    }
}

void AttachmentVerifier::verify(const Attachment& attachment, MissingChecksum missingChecksum,
                                Receiver receiver)
{
    // An older verification of the same file ends first, so that its receiver gets an answer;
    // begin would replace it silently.
    stop(attachment.m_attachmentId, ImportResult::VerificationFailed);
    m_engine->attachmentEngine()->updateAttachmentState(
        attachment.m_attachmentId, AttachmentState::ChecksumVerificationOnServerSideInProgress);
    begin(attachment, missingChecksum, std::move(receiver));
}

void AttachmentVerifier::stop(qint64 attachmentId, ImportResult reason)
{
    // Taken out of the map before the receiver is called, which may thus start a new verification
    // for the same id. The old one is destroyed on return. Its receiver is empty if conclude has
    // already called it.
    const auto stopped = m_verifications.extract(attachmentId);
    if (stopped && stopped.mapped()->receiver)
        stopped.mapped()->receiver(reason);
}

void AttachmentVerifier::fail(qint64 attachmentId)
{
    const auto found = m_verifications.find(attachmentId);
    if (found == m_verifications.end())
        return;
    delete found->second->findChild<FileHashCalculator*>();
    conclude(found->second.get(), /*digest=*/{});
}

void AttachmentVerifier::begin(const Attachment& attachment, MissingChecksum missingChecksum,
                               Receiver receiver)
{
    const qint64 attachmentId = attachment.m_attachmentId;
    Verification* verification = (m_verifications[attachmentId] = std::make_unique<Verification>()).get();
    verification->attachmentId = attachmentId;
    verification->path = AttachmentStorageUtil::attachmentFilePathName(attachmentId, m_rootDir);
    verification->missingChecksum = missingChecksum;
    verification->receiver = std::move(receiver);

    auto* calculator = new FileHashCalculator(verification->path, verification);
    QObject::connect(calculator, &FileHashCalculator::progress, verification,
                     [this, attachmentId](qint64 doneSize) {
                         // Looked up anew, as the attachment may be deleted while its file is
                         // hashed.
                         const Attachment current =
                             m_engine->attachmentEngine()->findAttachmentByAttachmentId(attachmentId);
                         if (!current.isNull())
                             m_progressSender->sendAttachmentUploadProgressEvent(current, doneSize);
                     });
    QObject::connect(calculator, &FileHashCalculator::finished, verification,
                     [this, verification](const QByteArray& digest, const QString& errorText) {
                         if (digest.isEmpty())
                             qCritical() << errorText;
                         conclude(verification, digest);
                     });
    // The root folder itself is made and removed along with the files, so the limit is the folder
    // above it.
    calculator->flushFileAndFoldersUpTo(QFileInfo(m_rootDir).path());
    calculator->startAndDeleteWhenFinished(
        attachment.m_fileSize <= MaxSmallFileSize ? &m_threadsForSmallFiles : &m_threadsForLargeFiles);
}

// Nobody would ask again for a verdict that the database has lost. So it is stored again and again until a
// commit has succeeded.
void AttachmentVerifier::conclude(Verification* verification, const QByteArray& digest)
{
    // Armed before anything can fail. A successful commit erases the verification, and with it
    // this timer's callback; otherwise the same digest is stored again after 1000 ms.
    QTimer::singleShot(RetryIntervalMs, verification,
                       [this, verification, digest] { conclude(verification, digest); });

    // Emptied at the first attempt, so that a retry does not answer twice.
    const Receiver receiver = std::exchange(verification->receiver, nullptr);
    // Stays so if the database throws, although a later attempt may store another verdict.
    ImportResult result = ImportResult::VerificationFailed;
    catchDatabaseFailure(m_engine, [&] {
        result = storeVerdict(*verification, digest);
        // The id is copied, since erasing destroys the verification it comes from.
        const auto forget = [this, attachmentId = verification->attachmentId] {
            m_verifications.erase(attachmentId);
        };
        m_engine->commitQueue()->afterCommit(verification, forget);
    });
    if (receiver)
        receiver(result);
}

ImportResult AttachmentVerifier::storeVerdict(const Verification& verification, const QByteArray& digest)
{
    AttachmentEngine* attachments = m_engine->attachmentEngine();
    Attachment attachment = attachments->findAttachmentByAttachmentId(verification.attachmentId);
    if (attachment.isNull())
        return ImportResult::AttachmentDeleted;

    const auto store = [&](AttachmentState state, ImportResult result) {
        attachment.m_attachmentState = state;
        attachment.m_lastModifiedUtcMillis = TimeUtil::timeOfNextChange(attachment.m_lastModifiedUtcMillis);
        attachments->updateAttachment(attachment);
        return result;
    };
    if (digest.isEmpty())
        return store(AttachmentState::ChecksumVerificationOnServerSideFailed,
                     ImportResult::VerificationFailed);
    // An empty checksum becomes the digest and so matches below. Under IsMismatch it stays empty,
    // and as the digest is not empty here, the verdict is a mismatch.
    if (attachment.m_fileChecksum.isEmpty()
        && verification.missingChecksum == MissingChecksum::IsTakenFromFile)
        attachment.m_fileChecksum = digest;
    if (attachment.m_fileChecksum == digest)
        return store(AttachmentState::ReadyForDownloadFromServerToClient, ImportResult::Ready);

    const AttachmentState mismatch = AttachmentState::ChecksumVerificationOnServerSideMismatch;
    qCritical() << mismatch.name() << ":" << attachment.m_fileName << ":" << verification.path;
    return store(mismatch, ImportResult::ChecksumMismatch);
}
