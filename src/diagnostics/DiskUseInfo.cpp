/*
 * Adds up the file sizes below a path and combines the sum with the figures of its volume.
 */
#include "diagnostics/DiskUseInfo.h"

#include <QDirIterator>
#include <QStorageInfo>
#include <QThread>

#include <optional>

namespace {

std::optional<qint64> bytesUsedBy(const QFileInfo& entry)
{
    if (entry.isFile())
        return entry.size();
    // Neither a file nor a directory, which includes a path that does not exist.
    if (!entry.isDir())
        return std::nullopt;

    qint64 sum = 0;
    QDirIterator files(entry.filePath(), QDir::Files | QDir::NoSymLinks, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        // Checked for each file, so a stop request need not wait for the whole tree. The partial
        // sum is discarded.
        if (QThread::currentThread()->isInterruptionRequested())
            return std::nullopt;
        sum += files.nextFileInfo().size();
    }
    return sum;
}

} // namespace

DiskUseInfo DiskUseInfo::fetch(const QString& path)
{
    const QFileInfo entry(path);
    const std::optional<qint64> usedBytes = bytesUsedBy(entry);
    if (!usedBytes)
        return {};

    const QStorageInfo volume(entry.dir());
    return {.m_isNull = false,
            .m_path = path,
            .m_totalBytes = volume.bytesTotal(),
            .m_freeBytes = volume.bytesFree(),
            .m_usedBytes = *usedBytes};
}
