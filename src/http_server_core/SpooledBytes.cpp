#include "http_server_core/SpooledBytes.h"

#include "common/files/DiskSpace.h"
#include "common/files/FileUtil.h"

#include <QDebug>
#include <QDir>
#include <QTemporaryFile>
#include <QThreadPool>

namespace {

constexpr qint64 BytesBetweenDiskChecks = 1 << 20;

// Removing a file takes time in proportion to its size: a tenth of a second and more for a gigabyte.
constexpr qint64 MaxSizeRemovedAtOnce = 8 << 20;

} // namespace

SpooledBytes::SpooledBytes(std::shared_ptr<SpoolMemoryShare> memory, qint64 maxSizeInMemory)
    : m_memory(std::move(memory)),
      m_maxSizeInMemory(maxSizeInMemory)
{
}

SpooledBytes::~SpooledBytes()
{
    if (m_path.isEmpty())
        return;
    m_file.reset();
    QThreadPool* pool = QThreadPool::globalInstance();
    if (pool && m_size > MaxSizeRemovedAtOnce)
        pool->start([path = m_path] { QFile::remove(path); });
    else
        QFile::remove(m_path);
}

bool SpooledBytes::append(QByteArrayView bytes)
{
    m_size += bytes.size();
    if (m_path.isEmpty() && m_size <= m_maxSizeInMemory && m_memory->growIfEasy(bytes.size())) {
        // Grown by resize, a large array is remapped; append would copy it, and hold up everybody meanwhile.
        m_bytes.resize(m_size);
        std::ranges::copy(bytes, m_bytes.end() - bytes.size());
        return true;
    }
    return (!m_path.isEmpty() || moveIntoFile()) && write(bytes);
}

bool SpooledBytes::finish()
{
    return !m_file || std::exchange(m_file, nullptr)->flush();
}

bool SpooledBytes::read(qint64 position, qint64 size, char* target)
{
    if (m_path.isEmpty()) {
        std::ranges::copy(QByteArrayView(m_bytes).sliced(position, size), target);
        return true;
    }
    if (!m_file)
        m_file = FileUtil::open(m_path, QIODevice::ReadOnly | QIODevice::Unbuffered);
    return m_file && m_file->seek(position) && m_file->read(target, size) == size;
}

QByteArray SpooledBytes::readAll()
{
    if (m_path.isEmpty())
        return m_bytes;
    QByteArray bytes(m_size, Qt::Uninitialized);
    const bool isRead = read(0, m_size, bytes.data());
    m_file.reset();
    return isRead ? bytes : QByteArray();
}

QString SpooledBytes::path()
{
    const bool isInFile = !m_path.isEmpty() || (moveIntoFile() && finish());
    return isInFile ? m_path : QString();
}

bool SpooledBytes::moveIntoFile()
{
    auto file = std::make_unique<QTemporaryFile>();
    if (!hasDiskSpaceFor(m_bytes.size(), QDir::tempPath()))
        return false;
    if (!file->open()) {
        qCritical() << "Cannot create a temporary file:" << file->errorString();
        return false;
    }
    file->setAutoRemove(false);
    m_path = file->fileName();
    m_file = std::move(file); // its close() would keep the descriptor

    const QByteArray bytes = std::exchange(m_bytes, {});
    m_memory->shrink(bytes.size());
    return write(bytes);
}

bool SpooledBytes::write(QByteArrayView bytes)
{
    m_bytesSinceDiskCheck += bytes.size();
    if (m_bytesSinceDiskCheck >= BytesBetweenDiskChecks) {
        m_bytesSinceDiskCheck = 0;
        if (!hasDiskSpaceFor(0, QDir::tempPath()))
            return false;
    }
    return m_file->write(bytes.data(), bytes.size()) == bytes.size();
}
