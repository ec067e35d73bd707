#include "common/files/FileWatcher.h"

#include "common/GreenTimer.h"

#include <QDateTime>
#include <QFileInfo>

#include <utility>

namespace {

constexpr int defaultCheckIntervalMs = 1000;

std::optional<qint64> modificationTimeOf(const QString& path)
{
    const QFileInfo file(path);
    return file.isFile() ? std::optional(file.lastModified().toMSecsSinceEpoch()) : std::nullopt;
}

} // namespace

FileWatcher::FileWatcher(const QString& filePathName, QObject* parent)
    : QObject(parent),
      m_timer(new GreenTimer(this)),
      m_filePathName(filePathName),
      m_modificationTime(modificationTimeOf(filePathName))
{
    connect(m_timer, &GreenTimer::timeout, this, &FileWatcher::service);
    m_timer->start(defaultCheckIntervalMs);
}

int FileWatcher::checkIntervalInMillis() const
{
    return int(m_timer->interval());
}

void FileWatcher::setCheckIntervalInMillis(int intervalMs)
{
    m_timer->setInterval(intervalMs);
}

bool FileWatcher::isFileExist() const
{
    return QFileInfo(m_filePathName).isFile();
}

void FileWatcher::service()
{
    const std::optional<qint64> before =
        std::exchange(m_modificationTime, modificationTimeOf(m_filePathName));
    if (before == m_modificationTime)
        return;

    if (!before)
        emit fileCreated();
    else if (!m_modificationTime)
        emit fileDeleted();
    else
        emit fileTouched();
    emit fileEitherCreatedOrDeletedOrTouched();
}
