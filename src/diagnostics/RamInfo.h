// The memory of the machine and of this process at one moment.
#pragma once

#include <QString>

struct RamInfo
{
    bool m_isNull = true;
    qint64 m_systemTotalRamInBytes = 0;
    qint64 m_systemFreeRamInBytes = 0;        // without the caches that the kernel could give up
    qint64 m_currentProcessRamUseInBytes = 0; // resident

    // Null, with a log line, if /proc cannot be read. For any thread.
    static RamInfo fetch();

    QString toString() const;
};
