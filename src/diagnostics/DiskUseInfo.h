// How much room a file or a directory tree takes, and how much its volume has.
#pragma once

#include <QString>

struct DiskUseInfo
{
    bool m_isNull = true;
    QString m_path;
    qint64 m_totalBytes = 0; // of the volume that holds the path's parent directory
    qint64 m_freeBytes = 0;
    qint64 m_usedBytes = 0; // by the path; hidden entries and symbolic links in a tree do not count

    // Walks the whole tree, so it is not for the main thread. Null if the path does not exist, or if the
    // calling thread is asked to stop meanwhile.
    static DiskUseInfo fetch(const QString& path);
};
