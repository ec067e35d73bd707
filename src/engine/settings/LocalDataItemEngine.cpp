#include "engine/settings/LocalDataItemEngine.h"

#include "engine/EngineEvents.h"
#include "storage/LocalDataItemDao.h"
#include "storage/Storage.h"

QList<LocalDataItem> LocalDataItemEngine::localDataItemsByDataType(LocalDataItemDataType dataType,
                                                                   int limit) const
{
    return m_storage->localDataItemDao()->selectLocalDataItemsByDataType(dataType, limit);
}

bool LocalDataItemEngine::deleteLocalDataItemByLocalDataItemId(qint64 itemId)
{
    const LocalDataItem stored = m_storage->localDataItemDao()->findLocalDataItemByLocalDataItemId(itemId);
    if (stored.isNull())
        return refuse("LocalDataItem not found by localDataItemId=", itemId);

    m_storage->localDataItemDao()->deleteLocalDataItemByLocalDataItemId(itemId);
    announce(LocalDataItemDeletedEngineEvent(stored));
    return true;
}
