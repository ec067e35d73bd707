// How the CPU time since the previous sample was spent. Each figure is a share of the one before it.
#pragma once

struct CpuUseInfo
{
    bool m_isNull = true;
    double m_systemBusyInPercents = 0;      // of all CPU time of the machine
    double m_processShareInPercents = 0;    // of the machine's busy time
    double m_mainThreadShareInPercents = 0; // of this process's time
};
