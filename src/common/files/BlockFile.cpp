#include "common/files/BlockFile.h"

#include "common/files/DiskSpace.h"

#include <QDebug>
#include <QDir>

#include <fcntl.h>
#include <unistd.h>

BlockFile::Block::Block(std::shared_ptr<BlockFile> file, qint64 begin, qint64 size)
    : m_file(std::move(file)),
      m_begin(begin),
      m_size(size)
{
}

BlockFile::Block::~Block()
{
    m_file->free(*this);
}

bool BlockFile::Block::read(qint64 position, char* target, qint64 size) const
{
    for (qint64 done = 0; done < size;) {
        const ssize_t got =
            pread(m_file->m_file.handle(), target + done, size - done, m_begin + position + done);
        if (got <= 0)
            return false;
        done += got;
    }
    return true;
}

std::shared_ptr<const BlockFile::Block> BlockFile::write(QByteArrayView bytes)
{
    if (!isDiskSpaceLeftFor(bytes.size() + m_spaceForOthers, QDir::tempPath()))
        return {};
    const std::shared_ptr<const Block> block = claim(bytes.size());
    for (qint64 done = 0; block && done < bytes.size();) {
        const ssize_t written =
            pwrite(m_file.handle(), bytes.data() + done, bytes.size() - done, block->m_begin + done);
        if (written <= 0)
            return {};
        done += written;
    }
    return block;
}

std::shared_ptr<const BlockFile::Block> BlockFile::claim(qint64 size)
{
    const QMutexLocker lock(&m_mutex);
    if (!m_file.isOpen() && !m_file.open()) {
        qCritical() << "Cannot create a temporary file:" << m_file.errorString();
        return {};
    }
    m_usedSize += size;
    return std::make_shared<const Block>(shared_from_this(), std::exchange(m_end, m_end + size), size);
}

// A file system that knows no holes keeps the space until no block is left.
void BlockFile::free(const Block& block)
{
    const QMutexLocker lock(&m_mutex);
    m_usedSize -= block.m_size;
    if (m_usedSize > 0)
        fallocate(m_file.handle(), FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, block.m_begin, block.m_size);
    else if (ftruncate(m_file.handle(), 0) == 0)
        m_end = 0;
}
