// While it lives, this process reads a time of day that is off by so much, as after somebody has set the
// system's clock.
#pragma once

#include <QtGlobal>

class SetClock
{
public:
    explicit SetClock(qint64 offsetMs);
    ~SetClock();
};
