/*
 * Measures a path and its volume, and keeps the latest result for the monitor's owner. The sampler
 * is given a function that calls DiskUseInfo::fetch(); each sample it delivers replaces m_info
 * before changed() is emitted, so receivers already see the new figures.
 */
#include "diagnostics/DiskUseInfoMonitor.h"

#include "diagnostics/impl/Sampler.h"

#include <QDirIterator>
#include <QThread>

#include <filesystem>
#include <optional>

namespace {

std::optional<qint64> bytesUsedBy(const QFileInfo& entry)
{
    // QFileInfo follows links, so a path that is itself a link to a file counts with the size of
    // its target, unlike links found inside a tree.
    if (entry.isFile())
        return entry.size();
    if (!entry.isDir())
        return std::nullopt;

    qint64 sum = 0;
    QDirIterator files(entry.filePath(), QDir::Files | QDir::NoSymLinks, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        // Giving up yields no value instead of a sum that is too small.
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

    // Unlike QStorageInfo this needs no entry in the table of mounts, which a chroot lacks. A failure gives
    // -1.
    std::error_code ignored;
    const std::filesystem::space_info volume = std::filesystem::space(entry.dir().filesystemPath(), ignored);
    return {.m_isNull = false,
            .m_path = path,
            .m_totalBytes = qint64(volume.capacity),
            .m_freeBytes = qint64(volume.free),
            .m_usedBytes = *usedBytes};
}

DiskUseInfoMonitor::DiskUseInfoMonitor(const QString& path, QObject* parent) : QObject(parent)
{
    // The path is captured by value, because the function is used after the constructor has
    // returned.
    const auto fetch = [path] { return QVariant::fromValue(DiskUseInfo::fetch(path)); };
    m_sampler = Sampler::listen("disk " + path, fetch, this, [this](const QVariant& sample) {
        m_info = sample.value<DiskUseInfo>();
        emit changed();
    });
}
