// The latest disk figures of one path, sampled in the background while any monitor of that path exists: once
// a second, and less often for a tree that takes long to walk.
#pragma once

#include <QObject>

#include <memory>

class Sampler;

// How much room a file or a directory tree takes, and how much its volume has.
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

class DiskUseInfoMonitor : public QObject
{
    Q_OBJECT

public:
    explicit DiskUseInfoMonitor(const QString& path, QObject* parent = nullptr);

    // Null until the event loop has brought the first sample, and while the path does not exist.
    const DiskUseInfo& info() const { return m_info; }

signals:
    void changed();

private:
    DiskUseInfo m_info;
    std::shared_ptr<Sampler> m_sampler;
};
