// Blocks of bytes in one temporary file without a name: however many there are, they need one descriptor, and
// after a kill nothing of them is left. For use from all threads.
//
//     const std::shared_ptr<const BlockFile::Block> block = file->write(bytes);
//     if (block && block->read(position, target, size))
#pragma once

#include <QByteArrayView>
#include <QMutex>
#include <QTemporaryFile>

#include <memory>

class BlockFile : public std::enable_shared_from_this<BlockFile>
{
public:
    static constexpr qint64 SpaceForOthers = 1024 * 1024 * 1024;

    explicit BlockFile(qint64 spaceForOthers = SpaceForOthers) : m_spaceForOthers(spaceForOthers) {}

    class Block
    {
    public:
        Block(std::shared_ptr<BlockFile> file, qint64 begin, qint64 size);
        ~Block(); // frees the space
        Q_DISABLE_COPY_MOVE(Block)

        qint64 size() const { return m_size; }
        // False if the disk does not give the bytes back.
        [[nodiscard]] bool read(qint64 position, char* target, qint64 size) const;

    private:
        friend class BlockFile;

        const std::shared_ptr<BlockFile> m_file;
        const qint64 m_begin;
        const qint64 m_size;
    };

    // Null unless the disk has space for this and for what others want to write.
    std::shared_ptr<const Block> write(QByteArrayView bytes);

private:
    std::shared_ptr<const Block> claim(qint64 size);
    void free(const Block& block);

    const qint64 m_spaceForOthers;
    QMutex m_mutex;
    QTemporaryFile m_file;
    qint64 m_end = 0;
    qint64 m_usedSize = 0;
};
