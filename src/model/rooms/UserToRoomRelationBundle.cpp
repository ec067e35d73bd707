#include "model/rooms/UserToRoomRelationBundle.h"

namespace {

void removeFromIndex(QHash<qint64, UserToRoomRelationSet>& index, qint64 id,
                     const UserToRoomRelationSet::Key& key)
{
    const auto relations = index.find(id);
    if (relations == index.end())
        return;
    relations->remove(key);
    if (relations->isEmpty())
        index.erase(relations);
}

} // namespace

UserToRoomRelationBundle::UserToRoomRelationBundle(const UserToRoomRelationSet& relations)
{
    for (const UserToRoomRelation& relation : relations)
        insert(relation);
}

void UserToRoomRelationBundle::insert(const UserToRoomRelation& relation)
{
    m_byUserId[relation.m_userId].insert(relation);
    m_byRoomId[relation.m_roomId].insert(relation);
}

void UserToRoomRelationBundle::removeByUserIdAndRoomId(qint64 userId, qint64 roomId)
{
    removeFromIndex(m_byUserId, userId, {userId, roomId});
    removeFromIndex(m_byRoomId, roomId, {userId, roomId});
}

UserToRoomRelation UserToRoomRelationBundle::findByUserIdAndRoomId(qint64 userId, qint64 roomId) const
{
    const auto relations = m_byUserId.find(userId);
    return relations == m_byUserId.end() ? UserToRoomRelation() : relations->find({userId, roomId});
}

UserToRoomRelationSet UserToRoomRelationBundle::selectByRoomIds(const FlatSet<qint64>& roomIds) const
{
    // The rooms come in order, so a stable sort by user is all that is left. It moves these small pairs, and
    // each membership is copied once.
    using UserIdAndRelation = std::pair<qint64, const UserToRoomRelation*>;
    std::vector<UserIdAndRelation> found;
    for (const qint64 roomId : roomIds) {
        const auto members = m_byRoomId.find(roomId);
        if (members == m_byRoomId.end())
            continue;
        for (const UserToRoomRelation& relation : *members)
            found.emplace_back(relation.m_userId, &relation);
    }
    std::ranges::stable_sort(found, {}, &UserIdAndRelation::first);

    QList<UserToRoomRelation> relations;
    relations.reserve(found.size());
    for (const auto& [userId, relation] : found)
        relations.append(*relation);
    return relations;
}

UserToRoomRelationSet UserToRoomRelationBundle::all() const
{
    QList<UserToRoomRelation> relations;
    relations.reserve(size());
    for (const qint64 userId : FlatSet<qint64>(m_byUserId.keys()))
        relations.append(selectByUserId(userId).toList());
    return relations;
}

qsizetype UserToRoomRelationBundle::size() const
{
    qsizetype count = 0;
    for (const UserToRoomRelationSet& relations : m_byUserId)
        count += relations.size();
    return count;
}

QString UserToRoomRelationBundle::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO).append("m_all.size()", size()).toString();
}
