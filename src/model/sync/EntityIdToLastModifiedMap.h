// When each of a number of entities was last changed: what client and server compare to synchronise.
#pragma once

#include "model/sync/EntityIdRange.h"
#include "model/sync/EntityPage.h"
#include "model/sync/IdToTimeMap.h"

class EntityIdToLastModifiedMap : public IdToTimeMap
{
public:
    using IdToTimeMap::IdToTimeMap;

    FlatSet<qint64> entityIds() const { return keys(); }
    EntityIdToLastModifiedMap submap(const EntityIdRange& range) const;

    // The largest ids above the given one. A negative count sets no limit.
    FlatSet<qint64> latestEntityIds(qint64 afterEntityId, qint64 maxCount) const;

    // Pages are cut from the smallest id on, and hold at least one entry whatever the size.
    QList<EntityPage> paginate(qint64 pageSize) const;

    // Of the entries with one id, the first stays.
    [[nodiscard]] static bool fromByteArray(const QByteArray& bytes, EntityIdToLastModifiedMap* map);
    QString toString() const;
};
