// The data that belongs to this installation alone.
#pragma once

#include "engine/SubEngine.h"
#include "model/settings/LocalDataItem.h"

class LocalDataItemEngine : public SubEngine
{
public:
    using SubEngine::SubEngine;

    // Ascending by id. A negative limit is no limit.
    QList<LocalDataItem> localDataItemsByDataType(LocalDataItemDataType dataType, int limit) const;

    // Gives the item's id.
    qint64 createLocalDataItem(LocalDataItemDataType dataType, const QByteArray& data);

    bool deleteLocalDataItemByLocalDataItemId(qint64 itemId);
};
