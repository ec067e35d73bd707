// The way of an upload's chunks: each waits for its turn, is written, and is answered, whatever becomes of
// it. The one that completes the file hands it on to the verification.
#pragma once

#include "client_server_protocol/messages/AttachmentTransfer.h"

#include <functional>

class AttachmentUploadProgressEventSender;
class AttachmentVerifier;
class Engine;
class FileJobQueue;

class ChunkedUploads
{
public:
    using ChunkError = client_server_protocol::AppendAttachmentChunkError;

    // While more than this waits to be written, over all uploads, a further chunk is refused.
    static constexpr qint64 MaxSummaryChunkDataSize = 128 * 1024 * 1024;

    ChunkedUploads(Engine* engine, FileJobQueue* jobs, AttachmentVerifier* verifier,
                   AttachmentUploadProgressEventSender* progressSender);

    void append(qint64 attachmentId, qint64 offset, const QByteArray& data,
                const std::function<void(const ChunkError&)>& receiver);

private:
    struct Chunk;

    [[nodiscard]] bool admit(Chunk* chunk);
    void moveUploadOn(const Chunk& chunk);

    Engine* const m_engine;
    FileJobQueue* const m_jobs;
    AttachmentVerifier* const m_verifier;
    AttachmentUploadProgressEventSender* const m_progressSender;
    qint64 m_summaryChunkDataSize = 0;
};
