// For each room, when each of its messages or each of its attachments was last changed.
#pragma once

#include "model/sync/EntityIdToLastModifiedMap.h"
#include "storage_cache/impl/shared/PerRoom.h"

#include <QDebug>

namespace storage_cache_impl {

template<class Entity>
class IdToLastModifiedCache : public PerRoom<EntityIdToLastModifiedMap>
{
public:
    using PerRoom::PerRoom;

    void onInserted(const Entity& entity)
    {
        if (EntityIdToLastModifiedMap* map = peek(entity.m_roomId))
            map->insert(primaryKey(entity), entity.m_lastModifiedUtcMillis);
    }

    // Within one room the entry is overwritten: taking it out would move all that follow.
    void onUpdated(const Entity& entity, const Entity& old)
    {
        if (entity.m_roomId != old.m_roomId)
            onDeleted(old);
        onInserted(entity);
    }

    void onDeleted(const Entity& entity)
    {
        if (EntityIdToLastModifiedMap* map = peek(entity.m_roomId))
            map->remove(primaryKey(entity));
    }

    // For debugging: reads every held room again, and logs those that differ.
    void assertConsistency() const
    {
        for (const auto& [roomId, held] : m_valueByRoomId.asKeyValueRange()) {
            if (const EntityIdToLastModifiedMap stored = m_load(roomId); stored != held) {
                qCritical() << roomId << ": fromCache=" << held.toString();
                qCritical() << roomId << ":   fromDao=" << stored.toString();
            }
        }
    }
};

} // namespace storage_cache_impl
