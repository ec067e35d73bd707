// A warning of something that lasts: once a minute is enough.
#pragma once

#include <QDeadlineTimer>

class RareWarning
{
public:
    bool isDue()
    {
        if (!m_next.hasExpired())
            return false;
        m_next.setRemainingTime(60'000);
        return true;
    }

private:
    QDeadlineTimer m_next;
};
