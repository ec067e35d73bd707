/*
 * Stores, lists and deletes local items through the DAO, and announces each creation and deletion
 * after the database has been changed.
 */
#include "engine/settings/LocalDataItemEngine.h"

#include "engine/EngineEvents.h"
#include "storage/LocalDataItemDao.h"
#include "storage/Storage.h"

QList<LocalDataItem> LocalDataItemEngine::localDataItemsByDataType(LocalDataItemDataType dataType,
                                                                   int limit) const
{
    return m_storage->localDataItemDao()->selectLocalDataItemsByDataType(dataType, limit);
}

qint64 LocalDataItemEngine::createLocalDataItem(LocalDataItemDataType dataType, const QByteArray& data)
{
    LocalDataItemDao* items = m_storage->localDataItemDao();
    // The id is fetched before the item is built, so that the stored item, the event and the
    // result all carry the same one.
    const LocalDataItem item = LocalDataItem::of(items->nextLocalDataItemId(), dataType, data);
    items->insertOrReplaceLocalDataItem(item);
    announce(LocalDataItemCreatedEngineEvent(item));
    return item.m_localDataItemId;
}

bool LocalDataItemEngine::deleteLocalDataItemByLocalDataItemId(qint64 itemId)
{
    // Read before the deletion because the event carries the whole item, which could not be looked
    // up afterwards.
    const LocalDataItem stored = m_storage->localDataItemDao()->findLocalDataItemByLocalDataItemId(itemId);
    if (stored.isNull())
        return refuse("LocalDataItem not found by localDataItemId=", itemId);

    m_storage->localDataItemDao()->deleteLocalDataItemByLocalDataItemId(itemId);
    announce(LocalDataItemDeletedEngineEvent(stored));
    return true;
}
