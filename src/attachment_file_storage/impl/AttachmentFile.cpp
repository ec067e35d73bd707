/*
 * Reads and writes one attachment's file in chunks, through a single unbuffered QFile that both
 * directions share. The first use opens it: a read for reading only, a write for both, reopening
 * it if need be. A write never leaves a gap and drops whatever lies beyond its offset, so a chunk
 * can be sent again.
 */
#include "attachment_file_storage/impl/AttachmentFile.h"

#include "attachment_file_storage/impl/AttachmentStorageUtil.h"
#include "common/files/DiskSpace.h"

#include <QDebug>
#include <QFileInfo>

// With 100 bytes stored and 150 declared, 50 bytes at offset 100 are appended. At offset 60 the
// file is first cut to 60 and then ends at 110. Offset 120 is refused, as it would leave a hole,
// and 60 bytes at offset 100 are too long, since 160 exceeds 150.
AttachmentFile::ChunkError
AttachmentFile::writeAttachmentChunk(qint64 chunkOffset, const QByteArray& chunkData, qint64 declaredFileSize)
{
    // False for a file that is closed and for one that a read has opened; both are opened anew.
    if (!m_file.isWritable() && !openForWriting())
        return ChunkError::FileWriteError;

    const qint64 size = m_file.size();
    if (size < chunkOffset) {
        complain("Chunk offset is greater than file size:")
            << "; chunkOffset:" << chunkOffset << "; m_file.size():" << size;
        return ChunkError::WrongChunkOffsetError;
    }
    if (size > chunkOffset && !m_file.resize(chunkOffset)) {
        complain("Cannot resize file:") << "; chunkOffset:" << chunkOffset << "; m_file.size():" << size;
        return ChunkError::FileWriteError;
    }
    // Comes after the cut, so a chunk refused here still leaves the file shortened to chunkOffset.
    // That is also why the message gives the offset as the size.
    if (chunkOffset + chunkData.size() > declaredFileSize) {
        complain("chunkData too long:")
            << "; attachmentFileSizeReportedByClient:" << declaredFileSize
            << "; m_file.size():" << chunkOffset << "; chunkData.length():" << chunkData.size();
        return ChunkError::ChunkDataTooLongError;
    }

    // An empty chunk needs no space. At offset 0 it still creates the file, which an attachment of
    // 0 bytes relies on.
    if (!chunkData.isEmpty() && !hasDiskSpaceFor(chunkData.size(), m_path))
        return ChunkError::FileWriteError;
    if (!seek(chunkOffset))
        return ChunkError::FileWriteError;
    // A write may take fewer bytes than offered, so the loop goes on with the rest. Zero counts as
    // a failure, or it would never end. Bytes written before a failure stay until a retry at the
    // same offset cuts them off.
    for (QByteArrayView rest = chunkData; !rest.isEmpty();) {
        const qint64 written =
            m_file.write(rest.data(), std::min(rest.size(), AttachmentStorageUtil::WriteSize));
        if (written <= 0) {
            complain("Cannot write to the file:") << "; chunkOffset:" << chunkOffset;
            return ChunkError::FileWriteError;
        }
        rest = rest.sliced(written);
    }
    return ChunkError::NoError;
}

std::optional<QByteArray> AttachmentFile::readAttachmentChunk(qint64 chunkOffset, qint64 chunkLength)
{
    // A file that a write has opened serves as well, since openForWriting asks for ReadWrite.
    if (!m_file.isOpen() && !m_file.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) {
        complain("Cannot open the file for reading:");
        return std::nullopt;
    }

    const qint64 size = m_file.size();
    const qint64 start = std::min(chunkOffset, size);
    if (!seek(start))
        return std::nullopt;

    // In a file of 100 bytes, offset 80 and length 50 give 20 bytes; offset 130 starts at 100 and
    // gives an empty array, not a failure.
    QByteArray data(std::clamp<qint64>(chunkLength, 0, size - start), Qt::Uninitialized);
    // The clamp has turned a negative length into 0, which would read successfully, so it is made
    // a failure here.
    const qint64 readCount = chunkLength < 0 ? -1 : m_file.read(data.data(), data.size());
    if (readCount < 0) {
        complain("Cannot read from the file:")
            << "; chunkLength:" << chunkLength << "; chunkOffset:" << chunkOffset;
        return std::nullopt;
    }
    data.truncate(readCount);
    return data;
}

void AttachmentFile::deleteAlongWithThumbnail()
{
    const QString thumbnail = AttachmentStorageUtil::thumbnailFilePathName(m_path);
    for (const QString& path : {AttachmentStorageUtil::unfinishedFilePathName(thumbnail), thumbnail, m_path})
        AttachmentStorageUtil::deleteFile(path);
    // On POSIX systems the space of a deleted file is freed only when its last descriptor is
    // closed.
    m_file.close();
}

bool AttachmentFile::openForWriting()
{
    m_file.close(); // a download may have opened it
    return AttachmentStorageUtil::createFile(m_path, [this] {
        // The storage directory may be open to other users of the machine, and this may be of a private room.
        const QFile::Permissions onlyOwner = QFile::ReadOwner | QFile::WriteOwner;
        if (!m_file.open(QIODevice::ReadWrite | QIODevice::Unbuffered, onlyOwner))
            complain("Cannot open the file for read/write:");
        return m_file.isOpen();
    });
}

bool AttachmentFile::seek(qint64 chunkOffset)
{
    // QFile accepts a position beyond the end, so both callers limit the offset to the file's size
    // beforehand.
    if (chunkOffset >= 0 && m_file.seek(chunkOffset))
        return true;
    complain("Cannot seek the file:") << "; chunkOffset:" << chunkOffset;
    return false;
}

// The caller appends its details to the returned stream, and the message goes out when that stream
// is destroyed, at the end of the caller's statement.
QDebug AttachmentFile::complain(const char* text) const
{
    return qCritical() << text << m_path << ";" << m_file.errorString();
}
