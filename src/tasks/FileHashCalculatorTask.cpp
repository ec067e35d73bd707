#include "tasks/FileHashCalculatorTask.h"

#include "common/Sha1.h"

#include <QElapsedTimer>
#include <QFile>

#include <algorithm>
#include <exception>

namespace {

constexpr qint64 PieceSize = 10 * 1024 * 1024;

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
    while (file.pos() < size) {
        if (isInterruptionRequested())
            return;
        const qint64 readCount = file.read(piece.data(), piece.size());
        if (readCount <= 0)
            return fail("read", file.errorString());
        hash.add(QByteArrayView(piece).first(readCount));

        if (sinceProgress.elapsed() > m_progressIntervalMs) {
            sinceProgress.restart();
            emit progress(file.pos(), size);
        }
    }
    emit finished(hash.finish(), QString());
}

void FileHashCalculatorTask::fail(const QString& verb, const QString& reason)
{
    emit finished(QByteArray(), QString("Cannot %1 file: %2; %3").arg(verb, m_filePath, reason));
}
