// A directory of "*.log" files: the logs, or the crash reports.
#pragma once

#include <QDir>

class LogFolder
{
public:
    // The first of the paths that exists or can be created, and the working directory if none does.
    // That one is not ours, so only the files that match ownNames count in it: no other is sent or deleted.
    LogFolder(const QStringList& paths, const QString& ownNames);

    // The path of a directory in the user's application data.
    static QString inApplicationData(const QString& name);

    const QDir& dir() const { return m_dir; }
    QFileInfoList filesOldestFirst() const;
    void removeAllButNewest(qsizetype keptCount) const;

private:
    QDir m_dir;
    QString m_names;
};
