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
    if (!isInFile())
        return;
    auto remove = [path = m_path, file = std::shared_ptr<QFile>(std::move(m_file))]() mutable {
        file.reset();
        if (!path.isEmpty())
            QFile::remove(path);
    };
    QThreadPool* pool = QThreadPool::globalInstance();
    if (pool && m_size > MaxSizeRemovedAtOnce)
        pool->start(std::move(remove));
    else
        remove();
}

bool SpooledBytes::append(QByteArrayView bytes)
{
    m_size += bytes.size();
    if (!isInFile() && m_size <= m_maxSizeInMemory && m_memory->growIfEasy(bytes.size())) {
        // Grown by resize, a large array is remapped; append would copy it, and hold up everybody meanwhile.
        m_bytes.resize(m_size);
        std::ranges::copy(bytes, m_bytes.end() - bytes.size());
        return true;
    }
    return (isInFile() || moveIntoFile()) && write(bytes);
}

bool SpooledBytes::finish()
{
    if (!m_file || !m_path.isEmpty())
        return true;
    auto* file = static_cast<QTemporaryFile*>(m_file.get());
    file->setAutoRemove(false);
    m_path = file->fileName(); // from now on it has a name
    if (m_path.isEmpty()) {
        qCritical() << "The folder of a temporary file is gone.";
        return false;
    }
    return std::exchange(m_file, nullptr)->flush(); // its close() would keep the descriptor
}

bool SpooledBytes::read(qint64 position, qint64 size, char* target)
{
    if (!isInFile()) {
        std::ranges::copy(QByteArrayView(m_bytes).sliced(position, size), target);
        return true;
    }
    if (!m_file)
        m_file = FileUtil::open(m_path, QIODevice::ReadOnly | QIODevice::Unbuffered);
    return m_file && m_file->seek(position) && m_file->read(target, size) == size;
}

QByteArray SpooledBytes::readAll()
{
    if (!isInFile())
        return m_bytes;
    QByteArray bytes(m_size, Qt::Uninitialized);
    const bool isRead = read(0, m_size, bytes.data());
    if (!m_path.isEmpty())
        m_file.reset();
    return isRead ? bytes : QByteArray();
}

QString SpooledBytes::path()
{
    return (isInFile() || moveIntoFile()) && finish() ? m_path : QString();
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
    m_file = std::move(file);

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
