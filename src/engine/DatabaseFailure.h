#pragma once

#include "common/DataLayerException.h"
#include "engine/Engine.h"

#include <QDebug>

// For work that is done on behalf of a destructor, out of which an exception would end the process, or after
// which somebody must be answered in any case. Does what the application does for a DataLayerException
// anywhere else.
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
