#include "tasks/FileHashCalculatorTask.h"

#include "common/Sha1.h"

#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>

#include <algorithm>
#include <cerrno>
#include <exception>
#include <fcntl.h>
#include <unistd.h>

namespace {

// Every flush of the database waits for what the disk has been given before it: so not much at a time.
constexpr qint64 PieceSize = 2 * 1024 * 1024;
constexpr qint64 ProgressStep = 5 * PieceSize;

// Waits for the piece before the read position, and sends the next one on its way. So the disk works while
// the piece is hashed.
bool beginFlushOfPiece(const QFile& file)
{
    const qint64 position = file.pos();
    const auto sync = [&](qint64 start, unsigned flags) {
        // Where the system cannot do this, the flush at the end does it all. An I/O error is told only once.
        return ::sync_file_range(file.handle(), start, PieceSize, flags) == 0
               || (errno != EIO && errno != ENOSPC);
    };
    return (position < PieceSize || sync(position - PieceSize, SYNC_FILE_RANGE_WAIT_BEFORE))
           && sync(position, SYNC_FILE_RANGE_WRITE);
}

bool flushFolder(const QString& folder)
{
    const int descriptor = ::open(QFile::encodeName(folder), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0)
        return false;
    const auto cleanUp = qScopeGuard([&] { ::close(descriptor); });
    return ::fsync(descriptor) == 0 || errno == EINVAL; // some file systems flush no folders
}

bool flushFolders(QString path, const QString& topFolder)
{
    while (path.size() > topFolder.size()) {
        path = QFileInfo(path).path();
        if (!flushFolder(path))
            return false;
    }
    return true;
}

} // namespace

FileHashCalculatorTask::FileHashCalculatorTask(const QString& filePath, int progressIntervalMs)
    : m_filePath(filePath),
      m_progressIntervalMs(progressIntervalMs)
{
}

void FileHashCalculatorTask::runMonitored()
{
    try {
        hashFile();
    } catch (const std::exception& exception) {
        // Somebody is waiting for an answer. The monitor does the logging.
        fail("read", exception.what());
        throw;
    }
}

void FileHashCalculatorTask::hashFile()
{
    QElapsedTimer sinceProgress;
    sinceProgress.start();
    QFile file(m_filePath);
    if (!file.open(QIODevice::ReadOnly))
        return fail("open", file.errorString());

    Sha1::Hasher hash;
    const qint64 size = file.size();
    QByteArray piece(std::min(size, PieceSize), Qt::Uninitialized);
    const bool flushes = !m_topFolderToFlush.isEmpty();
    while (file.pos() < size) {
        if (isInterruptionRequested())
            return;
        if (flushes && !beginFlushOfPiece(file))
            return fail("flush", qt_error_string());
        const qint64 readCount = file.read(piece.data(), piece.size());
        if (readCount <= 0)
            return fail("read", file.errorString());
        hash.add(QByteArrayView(piece).first(readCount));

        const bool isStepDone = file.pos() % ProgressStep == 0 || file.pos() == size;
        if (isStepDone && sinceProgress.elapsed() > m_progressIntervalMs) {
            sinceProgress.restart();
            emit progress(file.pos(), size);
        }
    }
    if (flushes && (::fsync(file.handle()) != 0 || !flushFolders(m_filePath, m_topFolderToFlush)))
        return fail("flush", qt_error_string());
    emit finished(hash.finish(), QString());
}

void FileHashCalculatorTask::fail(const QString& verb, const QString& reason)
{
    emit finished(QByteArray(), QString("Cannot %1 file: %2; %3").arg(verb, m_filePath, reason));
}
