// The last step of every upload. The file is written through to the disk and hashed, on threads that nothing
// else waits for, and its attachment then is ready, mismatched or failed: none stays "being verified".
#pragma once

#include "attachment_file_storage/ImportResult.h"

#include <QThreadPool>

#include <functional>
#include <map>

class AttachmentUploadProgressEventSender;
class Engine;
struct Attachment;

enum class MissingChecksum { IsMismatch, IsTakenFromFile };

class AttachmentVerifier
{
public:
    using Receiver = std::function<void(const ImportResult&)>;

    AttachmentVerifier(const QString& rootDir, Engine* engine,
                       const AttachmentUploadProgressEventSender* progressSender);

    // Interrupts what is running, which is begun again at the next start.
    ~AttachmentVerifier();

    void resumeInterrupted();

    // Sets the state of being verified, and later the verdict. The receiver is told after that.
    void verify(const Attachment& attachment, MissingChecksum missingChecksum, Receiver receiver = {});

    // If it is running. The attachment stays as it is, and the receiver is given the reason.
    void stop(qint64 attachmentId, ImportResult reason);

    // If it is running, it ends as if the file could not be read.
    void fail(qint64 attachmentId);

private:
    struct Verification;

    void resume(const Attachment& attachment);
    void begin(const Attachment& attachment, MissingChecksum missingChecksum, Receiver receiver);
    void conclude(Verification* verification, const QByteArray& digest);
    ImportResult storeVerdict(const Verification& verification, const QByteArray& digest);

    const QString m_rootDir;
    Engine* const m_engine;
    const AttachmentUploadProgressEventSender* const m_progressSender;

    // Apart, so that a photo does not wait behind two films.
    QThreadPool m_threadsForSmallFiles;
    QThreadPool m_threadsForLargeFiles;

    // Destroyed before the pools, which wait for their work.
    std::map<qint64, std::unique_ptr<Verification>> m_verifications;
};
