// Something that must be prepared before many can go on, such as a cache that has to be filled. One long work
// does it, in small parts, and all others wait for its end.
//
//     LongWork<> preparation = m_preparation.wait();
//     co_await preparation;
#pragma once

#include "tasks/LongWorkScheduler.h"

#include <QList>

class SharedPreparation
{
public:
    // Each call does a few milliseconds, and says whether all is ready. It may have to begin anew at any
    // time.
    using PreparePart = std::function<bool()>;

    SharedPreparation(LongWorkScheduler* scheduler, PreparePart preparePart);

    // If the database fails, all who wait get a DataLayerException.
    LongWork<> wait();

private:
    LongWork<> prepare();

    LongWorkScheduler* const m_scheduler;
    const PreparePart m_preparePart;
    QList<std::function<void(const bool&)>> m_waiting;
};
