// The messages or the attachments that are in use, by id. What is not held is read, and held from then on.
#pragma once

#include "common/FlatSet.h"
#include "storage_cache/impl/shared/ExpiringCache.h"

#include <functional>

namespace storage_cache_impl {

template<class Entity, qsizetype (*sizeInBytes)(const Entity&)>
class EntityHash
{
public:
    EntityHash(qsizetype sizeLimit, std::function<Entity(qint64 id)> read)
        : m_hash(sizeLimit),
          m_read(std::move(read))
    {
    }

    // That an id is not stored is not remembered: anybody can name such ids.
    Entity find(qint64 id)
    {
        if (std::optional<Entity> held = m_hash.find(id))
            return *std::move(held);
        Entity entity = m_read(id);
        if (!entity.isNull())
            hold(entity);
        return entity;
    }

    QList<Entity> select(const FlatSet<qint64>& ids)
    {
        QList<Entity> entities;
        for (const qint64 id : ids) {
            if (Entity entity = find(id); !entity.isNull())
                entities.append(std::move(entity));
        }
        return entities;
    }

    // Only for an entity as the database has given it.
    void hold(const Entity& entity) { m_hash.insert(primaryKey(entity), entity, sizeInBytes(entity)); }

    void forget(qint64 id) { m_hash.remove(id); }
    void clear() { m_hash.clear(); }
    qsizetype size() const { return m_hash.size(); }

private:
    ExpiringCache<Entity> m_hash;
    std::function<Entity(qint64 id)> m_read;
};

} // namespace storage_cache_impl
