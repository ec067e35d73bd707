// The latest disk figures of one path, sampled in the background while any monitor of that path exists: once
// a second, and less often for a tree that takes long to walk.
#pragma once

#include "diagnostics/DiskUseInfo.h"

#include <QObject>

#include <memory>

class Sampler;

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
