#include "support/SetClock.h"

#include <atomic>
#include <ctime>
#include <sys/time.h>

namespace {

std::atomic<qint64> offsetInMs = 0;

} // namespace

// Takes the place of the system's function, through which Qt asks for the time of day.
extern "C" int gettimeofday(timeval* result, void*) noexcept
{
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    const qint64 micros = now.tv_sec * 1'000'000 + now.tv_nsec / 1000 + offsetInMs * 1000;
    *result = {time_t(micros / 1'000'000), suseconds_t(micros % 1'000'000)};
    return 0;
}

SetClock::SetClock(qint64 offsetMs)
{
    offsetInMs = offsetMs;
}

SetClock::~SetClock()
{
    offsetInMs = 0;
}
