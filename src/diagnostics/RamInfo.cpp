/*
 * Takes memory sizes from the kernel's text files under /proc, picking each number by the index of
 * its word. The record is filled only if both files could be opened; otherwise it stays null.
 */
#include "diagnostics/RamInfo.h"

#include "diagnostics/impl/ProcFile.h"

#include <unistd.h>

namespace {

// "MemTotal: 16 kB\nMemFree: 8 kB\n..."
constexpr int TotalKibWord = 1;
// Words count from 0 across line breaks: label, 16, "kB", label, 8.
constexpr int FreeKibWord = 4;
constexpr int ResidentPagesWord = 1;

} // namespace

RamInfo RamInfo::fetch()
{
    const auto system = ProcFile::read("/proc/meminfo");
    // Not tried after a first failure, so one call logs at most one error.
    const auto process = system ? ProcFile::read("/proc/self/statm") : std::nullopt;
    if (!process)
        return {};
    // The first file counts in KiB, so 16 becomes 16384 bytes; the second counts in pages, whose
    // size the system is asked for.
    return {.m_isNull = false,
            .m_systemTotalRamInBytes = ProcFile::numberAt(*system, TotalKibWord) * 1024,
            .m_systemFreeRamInBytes = ProcFile::numberAt(*system, FreeKibWord) * 1024,
            .m_currentProcessRamUseInBytes =
                ProcFile::numberAt(*process, ResidentPagesWord) * sysconf(_SC_PAGESIZE)};
}

QString RamInfo::toString() const
{
    if (m_isNull)
        return "RamInfo[Null]";
    return QString("RamInfo[m_systemTotalRamInBytes=%1, m_systemFreeRamInBytes=%2, "
                   "m_currentProcessRamUseInBytes=%3]")
        .arg(m_systemTotalRamInBytes)
        .arg(m_systemFreeRamInBytes)
        .arg(m_currentProcessRamUseInBytes);
}
