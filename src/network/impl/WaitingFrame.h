// One frame until its client has taken it. An event lies in memory once, however many receive it. An answer
// is for one client alone: when those of all clients take too much together, the next large one lies on the
// disk. So it costs no memory to ask for much and to read nothing.
#pragma once

#include "common/files/BlockFile.h"

#include <QByteArray>

#include <array>
#include <atomic>
#include <memory>

class WaitingFrame
{
public:
    // Smaller answers are not worth a file.
    static constexpr qsizetype SmallAnswerSize = 256 * 1024;

    // What the large answers of all clients share.
    class Room
    {
    public:
        explicit Room(qint64 limit);
        void setLimit(qint64 byteCount) { m_limit = byteCount; }
        bool has(qint64 size) const { return m_usedSize + size <= m_limit; }

    private:
        friend class WaitingFrame;

        std::atomic<qint64> m_limit;
        std::atomic<qint64> m_usedSize = 0;
        // The system lets one thread at a time write into a file.
        std::array<std::shared_ptr<BlockFile>, 8> m_files;
        std::atomic<size_t> m_writeCount = 0;
    };

    WaitingFrame(QByteArray bytes) : m_bytes(std::move(bytes)) {}

    // May write to the disk.
    static WaitingFrame ofAnswer(const QByteArray& bytes, const std::shared_ptr<Room>& room);

    qsizetype size() const { return m_block ? m_block->size() : m_bytes.size(); }

    // Valid until the next call. Null if the disk does not give the bytes back.
    QByteArrayView read(qsizetype position, qsizetype size);

    // False if the other has to stay a frame of its own.
    bool tryJoin(const WaitingFrame& next, qsizetype maxSize);

private:
    QByteArray m_bytes;            // of what lies on the disk, the part that has been read last
    std::shared_ptr<void> m_share; // of the memory
    std::shared_ptr<const BlockFile::Block> m_block;
};
