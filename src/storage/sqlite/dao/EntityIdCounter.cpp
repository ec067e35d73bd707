#include "storage/sqlite/dao/EntityIdCounter.h"

namespace storage_impl {

qint64 EntityIdCounter::nextEntityId()
{
    const qint64 storedId =
        first<qint64>("SELECT NEXT_ENTITY_ID FROM ID_COUNTER WHERE ENTITY_TYPE = ?", m_entityType);
    const qint64 entityId = std::max(storedId, m_lastEntityId + 1);
    exec("INSERT OR REPLACE INTO ID_COUNTER VALUES (?, ?)", m_entityType, entityId + 1);
    m_lastEntityId = entityId;
    return entityId;
}

} // namespace storage_impl
