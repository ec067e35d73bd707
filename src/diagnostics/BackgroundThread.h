// For the threads that do what takes long, on behalf of some: they leave the processors to those that serve
// everybody. A crowd whose megabytes are compressed on all of them would make the others wait for theirs.
#pragma once

#include <sys/resource.h>
#include <unistd.h>

#include <tuple>

inline void stepBackOnThisThread()
{
    constexpr int Niceness = 5; // a third of the time, where others want all of it
    thread_local const int result = ::setpriority(PRIO_PROCESS, id_t(::gettid()), Niceness);
    std::ignore = result; // a container may forbid even this
}
