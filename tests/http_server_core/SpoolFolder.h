// While it lives, temporary files go to a folder of their own, where a test can count them.
#pragma once

#include <QTemporaryDir>

class SpoolFolder
{
public:
    SpoolFolder() { qputenv("TMPDIR", m_folder.path().toLocal8Bit()); }
    ~SpoolFolder() { qputenv("TMPDIR", m_usualPath.toLocal8Bit()); }

    qsizetype fileCount() const { return QDir(m_folder.path()).entryList(QDir::Files).size(); }

private:
    const QString m_usualPath = QDir::tempPath();
    const QTemporaryDir m_folder;
};
