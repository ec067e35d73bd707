// The latest CPU figures, sampled once a second in the background while any such monitor exists.
#pragma once

#include "diagnostics/CpuUseInfo.h"

#include <QObject>

#include <memory>

class Sampler;

class CpuUseInfoMonitor : public QObject
{
    Q_OBJECT

public:
    explicit CpuUseInfoMonitor(QObject* parent = nullptr);

    // Null until the event loop has brought the first sample, which covers the time since boot.
    const CpuUseInfo& info() const { return m_info; }

signals:
    void changed();

private:
    CpuUseInfo m_info;
    std::shared_ptr<Sampler> m_sampler;
};
