// Walks over everything below some roots: depth first, a directory before its contents, by name regardless
// of case, without hidden entries. Symbolic links are followed, but not into a directory being walked.
//
//     FileTreeIterator walk(directory);
//     for (QFileInfo entry = walk.next(); !entry.filePath().isEmpty(); entry = walk.next())
#pragma once

#include <QFileInfo>
#include <QStringList>

class FileTreeIterator
{
public:
    explicit FileTreeIterator(const QStringList& rootPaths);
    explicit FileTreeIterator(const QString& rootPath);

    void seekToBegin();

    // An entry without a path when the walk is over.
    QFileInfo next();

private:
    struct Level
    {
        QString canonicalPath; // empty for the level of the roots
        QFileInfoList unvisited;
    };

    void enter(const QFileInfo& directory);

    QStringList m_rootPaths;
    QList<Level> m_stack;
};
