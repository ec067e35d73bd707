// The kernel's counters of CPU time, in clock ticks. Two readings make a sample.
#pragma once

#include <QByteArray>

#include <optional>

struct CpuUseInfo;

struct CpuTicks
{
    qint64 m_busy = 0;
    qint64 m_idle = 0;
    qint64 m_process = 0;
    qint64 m_mainThread = 0;

    static std::optional<CpuTicks> fetch();

    // From the texts of /proc/stat and of the stat files of the process and its main thread.
    static CpuTicks parse(const QByteArray& system, const QByteArray& process, const QByteArray& mainThread);

    CpuUseInfo useSince(const CpuTicks& earlier) const;
};
