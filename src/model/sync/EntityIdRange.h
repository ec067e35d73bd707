// A range of entity ids, both ends included. In a message it lies as its two bounds.
#pragma once

#include "serialization/WireItem.h"

struct EntityIdRange : NullableRecord<EntityIdRange>
{
    qint64 m_minEntityId = 0;
    qint64 m_maxEntityId = 0;

    FIELDS(m_minEntityId, m_maxEntityId)

    // A null range answers as 0..0 does.
    bool isInRange(qint64 entityId) const { return m_minEntityId <= entityId && entityId <= m_maxEntityId; }

    QString toString() const
    {
        const QString bounds = QString("%1..%2").arg(m_minEntityId).arg(m_maxEntityId);
        return "QString EntityIdRange[" + (m_isNull ? "Null" : bounds) + "]";
    }
};

template<>
struct WireItem<EntityIdRange> : OpenRecordItem<EntityIdRange>
{
};
