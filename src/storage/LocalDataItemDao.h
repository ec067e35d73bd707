// Blobs that the server keeps for its own use.
#pragma once

#include "model/settings/LocalDataItem.h"

class LocalDataItemDao
{
public:
    virtual ~LocalDataItemDao() = default;

    virtual qint64 nextLocalDataItemId() = 0;

    // An item of the type StorageCache describes the rest of the database. It lasts only until a row of
    // another table changes, whichever program changes it.
    virtual void insertOrReplaceLocalDataItem(const LocalDataItem& item) = 0;

    virtual LocalDataItem findLocalDataItemByLocalDataItemId(qint64 itemId) = 0;

    // Ascending by id. A negative limit is no limit.
    virtual QList<LocalDataItem> selectLocalDataItemsByDataType(const LocalDataItemDataType& type,
                                                                int limit) = 0;

    virtual void deleteLocalDataItemByLocalDataItemId(qint64 itemId) = 0;
    virtual void deleteLocalDataItemsByDataType(const LocalDataItemDataType& type) = 0;
};
