#include "common/files/FileTreeIterator.h"

#include <QDir>

#include <algorithm>

FileTreeIterator::FileTreeIterator(const QStringList& rootPaths) : m_rootPaths(rootPaths)
{
    seekToBegin();
}

FileTreeIterator::FileTreeIterator(const QString& rootPath) : FileTreeIterator(QStringList{rootPath}) {}

void FileTreeIterator::seekToBegin()
{
    Level roots;
    for (const QString& path : std::as_const(m_rootPaths))
        roots.unvisited.append(QFileInfo(path));
    m_stack = {roots};
}

QFileInfo FileTreeIterator::next()
{
    while (!m_stack.isEmpty()) {
        if (m_stack.last().unvisited.isEmpty()) {
            m_stack.removeLast();
            continue;
        }
        QFileInfo entry = m_stack.last().unvisited.takeFirst();
        entry.refresh(); // it may have gone since its directory was listed
        if (!entry.exists())
            continue;
        if (entry.isDir())
            enter(entry);
        return entry;
    }
    return {};
}

void FileTreeIterator::enter(const QFileInfo& directory)
{
    const QString canonicalPath = directory.canonicalFilePath();
    if (std::ranges::count(m_stack, canonicalPath, &Level::canonicalPath) > 0)
        return;
    const QDir listing(directory.filePath());
    m_stack.append({canonicalPath, listing.entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot)});
}
