#pragma once

#include "common/DataLayerException.h"
#include "engine/Engine.h"

#include <QDebug>

// Catches a DataLayerException, and does with it what the application does anywhere else. For destructors,
// out of which it would end the process, and where somebody must be answered in any case.
template<class Work>
void catchDatabaseFailure(const Engine* engine, const Work& work)
{
    try {
        work();
    } catch (const DataLayerException& exception) {
        qCritical() << exception.toString();
        engine->clearStorageCache();
    }
}
