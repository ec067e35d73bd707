// One attachment's file, which stays open from one chunk to the next. Every failure is logged here. For one
// thread at a time.
#pragma once

#include "client_server_protocol/messages/AttachmentTransfer.h"

#include <QFile>

#include <optional>

class AttachmentFile
{
public:
    using ChunkError = client_server_protocol::AppendAttachmentChunkError;

    explicit AttachmentFile(const QString& path) : m_path(path), m_file(path) {}

    const QString& path() const { return m_path; }

    // At the end of the file, or at an earlier offset, to which the file is then cut back. Success means that
    // the operating system has all the bytes; the disk may not have them yet.
    ChunkError writeAttachmentChunk(qint64 chunkOffset, const QByteArray& chunkData, qint64 declaredFileSize);

    // As much of the range as lies within the file.
    std::optional<QByteArray> readAttachmentChunk(qint64 chunkOffset, qint64 chunkLength);

    void deleteAlongWithThumbnail();

private:
    [[nodiscard]] bool openForWriting();
    [[nodiscard]] bool seek(qint64 chunkOffset);
    QDebug complain(const char* text) const;

    const QString m_path;
    QFile m_file;
};
