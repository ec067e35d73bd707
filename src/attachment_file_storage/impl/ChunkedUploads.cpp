/*
 * Takes the chunks of uploads, queues their writing and moves the attachment's state on. append
 * wraps a chunk in a job: admit checks the attachment when the turn comes, the work writes to the
 * file, and finish runs the answer, which calls moveUploadOn and then the receiver. One Chunk
 * object is shared by these steps and carries the result between them. A written chunk that
 * reaches the end of the file starts the verification.
 */
#include "attachment_file_storage/impl/ChunkedUploads.h"

#include "attachment_file_storage/impl/AttachmentFile.h"
#include "attachment_file_storage/impl/AttachmentUploadProgressEventSender.h"
#include "attachment_file_storage/impl/AttachmentVerifier.h"
#include "attachment_file_storage/impl/FileJobQueue.h"
#include "engine/DatabaseFailure.h"
#include "engine/attachments/AttachmentEngine.h"

#include <QDebug>

struct ChunkedUploads::Chunk
{
    qint64 attachmentId = 0;
    qint64 offset = 0;
    QByteArray data;
    qint64 declaredFileSize = 0;
    // Still stands when a chunk is refused for too much waiting data; moveUploadOn treats it like
    // a failed write.
    ChunkError result = ChunkError::UnknownError;
};

ChunkedUploads::ChunkedUploads(Engine* engine, FileJobQueue* jobs, AttachmentVerifier* verifier,
                               AttachmentUploadProgressEventSender* progressSender)
    : m_engine(engine),
      m_jobs(jobs),
      m_verifier(verifier),
      m_progressSender(progressSender)
{
}

void ChunkedUploads::append(qint64 attachmentId, qint64 offset, const QByteArray& data,
                            const std::function<void(const ChunkError&)>& receiver)
{
    const auto chunk = std::make_shared<Chunk>(Chunk{attachmentId, offset, data});
    const auto answer = [this, chunk, receiver] {
        // A disk that is full for the file is full for the database as well.
        ChunkError result = ChunkError::FileWriteError;
        // If the database throws, the answer is FileWriteError, even if the chunk itself was
        // written.
        catchDatabaseFailure(m_engine, [&] {
            moveUploadOn(*chunk);
            result = chunk->result;
        });
        receiver(result);
    };
    // Compared before this chunk is added: at exactly 128 MiB one more is still taken, and the sum
    // then exceeds the limit by its size.
    if (m_summaryChunkDataSize > MaxSummaryChunkDataSize) {
        qCritical() << "Max summaryChunkDataSize exceeded;" << m_summaryChunkDataSize << "bytes are waiting";
        return answer();
    }

    m_summaryChunkDataSize += data.size();
    FileJob job;
    job.mayBegin = [this, chunk] { return admit(chunk.get()); };
    job.work = [chunk](AttachmentFile& file) {
        chunk->result = file.writeAttachmentChunk(chunk->offset, chunk->data, chunk->declaredFileSize);
    };
    job.finish = [this, chunk, answer] {
        m_summaryChunkDataSize -= chunk->data.size();
        answer();
    };
    m_jobs->enqueue(attachmentId, std::move(job));
}

// Asked only when the chunk's turn has come: one that has waited behind the last one must not cut a finished
// file back.
bool ChunkedUploads::admit(Chunk* chunk)
{
    const Attachment attachment =
        m_engine->attachmentEngine()->findAttachmentByAttachmentId(chunk->attachmentId);
    if (attachment.isNull()) {
        qDebug() << "The attachment was deleted during the upload process";
        chunk->result = ChunkError::AttachmentNotFoundByAttachmentIdError;
        return false;
    }
    if (attachment.m_attachmentState != AttachmentState::UploadFromClientToServerInProgress) {
        chunk->result = ChunkError::WrongAttachmentStateError;
        return false;
    }

    // A client may have taken the upload up again. The verdict would be about bytes that are gone.
    m_verifier->stop(chunk->attachmentId, ImportResult::VerificationFailed);
    // Copied here so that the work need not ask the engine.
    chunk->declaredFileSize = attachment.m_fileSize;
    return true;
}

void ChunkedUploads::moveUploadOn(const Chunk& chunk)
{
    // Read again, as the attachment may have been deleted or changed while the chunk was being
    // written.
    const Attachment attachment =
        m_engine->attachmentEngine()->findAttachmentByAttachmentId(chunk.attachmentId);
    if (attachment.isNull() || chunk.result == ChunkError::WrongAttachmentStateError)
        return;

    if (chunk.result == ChunkError::NoError) {
        // With a file size of 100000, a chunk of 34464 bytes at offset 65536 gives 100000 and
        // completes the file.
        const qint64 uploadedSize = chunk.offset + chunk.data.size();
        m_progressSender->onAttachmentChunkAppended(attachment, uploadedSize);
        if (uploadedSize == attachment.m_fileSize)
            m_verifier->verify(attachment, MissingChecksum::IsMismatch);
    } else if (attachment.m_attachmentState == AttachmentState::UploadFromClientToServerInProgress) {
        // The state is checked because a chunk refused before its turn may belong to a file that
        // is complete already, which must not become failed.
        m_engine->attachmentEngine()->updateAttachmentState(chunk.attachmentId,
                                                            AttachmentState::UploadFromClientToServerFailed);
    }
}
