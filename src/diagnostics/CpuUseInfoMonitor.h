// The latest CPU figures, sampled once a second in the background while any such monitor exists.
#pragma once

#include <QObject>

#include <memory>

class Sampler;

// How the CPU time since the previous sample was spent. Each figure is a share of the one before it.
struct CpuUseInfo
{
    bool m_isNull = true;
    double m_systemBusyInPercents = 0;      // of all CPU time of the machine
    double m_processShareInPercents = 0;    // of the machine's busy time
    double m_mainThreadShareInPercents = 0; // of this process's time
};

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
