#include "model/rooms/UserToRoomRelationSet.h"

void UserToRoomRelationSet::removeAllByUserId(qint64 userId)
{
    removeIf([&](const UserToRoomRelation& relation) { return relation.m_userId == userId; });
}

void UserToRoomRelationSet::removeAllByRoomId(qint64 roomId)
{
    removeIf([&](const UserToRoomRelation& relation) { return relation.m_roomId == roomId; });
}

QMap<qint64, FlatSet<qint64>> UserToRoomRelationSet::roomIdToUserIdsMap() const
{
    QMap<qint64, FlatSet<qint64>> members;
    for (const UserToRoomRelation& relation : *this)
        members[relation.m_roomId].insert(relation.m_userId);
    return members;
}

UserToRoomRelationSet UserToRoomRelationSet::selectByRoomId(qint64 roomId) const
{
    return select([&](const UserToRoomRelation& relation) { return relation.m_roomId == roomId; });
}

QString UserToRoomRelationSet::toString() const
{
    const auto textOf = [](const UserToRoomRelation& relation) {
        return QString::number(relation.m_userId) + ':' + QString::number(relation.m_roomId) + ':'
               + relation.m_properties.toString();
    };
    return "QString UserToRoomRelationSet[" + logTextOfEach(begin(), end(), textOf) + ']';
}

FlatSet<qint64> UserToRoomRelationSet::distinct(qint64 UserToRoomRelation::*id) const
{
    // Room ids come in no order: they are sorted once, not inserted one by one.
    QList<qint64> values;
    values.reserve(size());
    for (const UserToRoomRelation& relation : *this) {
        if (values.isEmpty() || values.constLast() != relation.*id)
            values.append(relation.*id);
    }
    return values;
}
