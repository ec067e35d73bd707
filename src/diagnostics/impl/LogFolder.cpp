/*
 * Settles on one directory when constructed, then lists or deletes the files in it that match the
 * name pattern.
 */
#include "diagnostics/impl/LogFolder.h"

#include <QDateTime>
#include <QStandardPaths>

#include <algorithm>

LogFolder::LogFolder(const QStringList& paths, const QString& ownNames) : m_names(ownNames)
{
    for (const QString& path : paths) {
        if (!path.isEmpty() && QDir().mkpath(path)) {
            m_dir.setPath(path);
            // Reached only for a directory from the list. Otherwise m_dir keeps its default, the
            // working directory, and m_names stays narrow.
            m_names = "*.log";
            return;
        }
    }
}

QString LogFolder::inApplicationData(const QString& name)
{
    return QStandardPaths::writableLocation(QStandardPaths::AppDataLocation) + '/' + name;
}

QFileInfoList LogFolder::filesOldestFirst() const
{
    // A new log file often has the very time of the one that it follows; then the names must decide.
    QFileInfoList files = QDir(m_dir.path()).entryInfoList({m_names}, QDir::Files, QDir::Name);
    // The sort is stable, so files of equal time keep the order by name from the listing.
    std::stable_sort(files.begin(), files.end(), [](const QFileInfo& a, const QFileInfo& b) {
        return a.lastModified() < b.lastModified();
    });
    return files;
}

void LogFolder::removeAllButNewest(qsizetype keptCount) const
{
    const QFileInfoList files = filesOldestFirst();
    // Of 5 files with 3 to keep, those at 0 and 1 go. With fewer files than that the signed bound
    // is negative and nothing is deleted.
    for (qsizetype i = 0; i < files.size() - keptCount; ++i)
        QFile::remove(files[i].filePath());
}
