#include "diagnostics/impl/CpuTicks.h"

#include "diagnostics/CpuUseInfoMonitor.h"
#include "diagnostics/impl/ProcFile.h"

#include <QCoreApplication>

namespace {

// The words of the first line of /proc/stat.
enum SystemColumn { User = 1, Nice, System, Idle, IoWait, Irq, SoftIrq, Steal, Guest, GuestNice };

// The words of a process's or a thread's record, counted from behind its name, which may hold blanks.
enum TaskColumn { UserTime = 11, SystemTime };

qint64 sumOf(const QByteArray& line, std::initializer_list<int> columns)
{
    qint64 sum = 0;
    for (const int column : columns)
        sum += ProcFile::numberAt(line, column);
    return sum;
}

qint64 ticksOfTask(const QByteArray& record)
{
    return sumOf(record.mid(record.lastIndexOf(')') + 1), {UserTime, SystemTime});
}

// The files are not read at one instant, so a part may have grown while its whole has not.
double percentOf(qint64 part, qint64 whole)
{
    return part > 0 && whole > 0 ? 100.0 * double(part) / double(whole) : 0;
}

} // namespace

std::optional<CpuTicks> CpuTicks::fetch()
{
    const QString mainThreadPath = QString("/proc/self/task/%1/stat").arg(QCoreApplication::applicationPid());
    const auto system = ProcFile::read("/proc/stat");
    const auto process = system ? ProcFile::read("/proc/self/stat") : std::nullopt;
    const auto mainThread = process ? ProcFile::read(mainThreadPath) : std::nullopt;
    if (!mainThread)
        return std::nullopt;
    return parse(*system, *process, *mainThread);
}

CpuTicks CpuTicks::parse(const QByteArray& system, const QByteArray& process, const QByteArray& mainThread)
{
    const QByteArray allCpus = system.mid(0, system.indexOf('\n'));
    return {.m_busy = sumOf(allCpus, {User, Nice, System, Irq, SoftIrq, Steal, Guest, GuestNice}),
            .m_idle = sumOf(allCpus, {Idle, IoWait}),
            .m_process = ticksOfTask(process),
            .m_mainThread = ticksOfTask(mainThread)};
}

CpuUseInfo CpuTicks::useSince(const CpuTicks& earlier) const
{
    const qint64 busy = m_busy - earlier.m_busy;
    const qint64 idle = m_idle - earlier.m_idle;
    const qint64 process = m_process - earlier.m_process;
    const qint64 mainThread = m_mainThread - earlier.m_mainThread;
    return {.m_isNull = false,
            .m_systemBusyInPercents = percentOf(busy, busy + idle),
            .m_processShareInPercents = percentOf(process, busy),
            .m_mainThreadShareInPercents = percentOf(mainThread, process)};
}
