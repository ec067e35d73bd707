// Hands out the ids of one type of entity: 1, 2, 3 and so on, and none of them twice.
#pragma once

#include "model/sync/EntityType.h"
#include "storage/sqlite/dao/SqlDao.h"

namespace storage_impl {

class EntityIdCounter : SqlDao
{
public:
    EntityIdCounter(DaoImplNeeds* needs, EntityType entityType) : SqlDao(needs), m_entityType(entityType) {}

    qint64 nextEntityId();

private:
    EntityType m_entityType;

    // A lost transaction takes the stored counter back with it, while sessions, files and clients go on
    // knowing the ids that it had handed out. The next new user must not inherit a lost one's session.
    qint64 m_lastEntityId = 0;
};

} // namespace storage_impl
