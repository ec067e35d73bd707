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

// The memberships of one user lie together.
QHash<qint64, UserToRoomRelationSet> indexByUser(const UserToRoomRelationSet& relations)
{
    QHash<qint64, UserToRoomRelationSet> index;
    for (auto first = relations.begin(); first != relations.end();) {
        const auto isOfAnotherUser = [&](const UserToRoomRelation& next) {
            return next.m_userId != first->m_userId;
        };
        const auto end = std::find_if(first, relations.end(), isOfAnotherUser);
        index.insert(first->m_userId, QList<UserToRoomRelation>(first, end));
        first = end;
    }
    return index;
}

// Chains the memberships of each room first, so that its list is allocated once and filled in one go.
QHash<qint64, UserToRoomRelationSet> indexByRoom(const UserToRoomRelationSet& relations)
{
    struct Chain
    {
        qsizetype first = 0;
        qsizetype size = 0;
    };
    QHash<qint64, Chain> chains;
    std::vector<qsizetype> nextInRoom(relations.size());
    for (qsizetype i = relations.size() - 1; i >= 0; --i) {
        Chain& chain = chains[relations.at(i).m_roomId];
        nextInRoom[i] = std::exchange(chain.first, i);
        ++chain.size;
    }

    QHash<qint64, UserToRoomRelationSet> index;
    index.reserve(chains.size());
    for (const auto& [roomId, chain] : chains.asKeyValueRange()) {
        QList<UserToRoomRelation> members;
        members.reserve(chain.size);
        for (qsizetype i = chain.first; members.size() < chain.size; i = nextInRoom[i])
            members.append(relations.at(i));
        index.insert(roomId, std::move(members));
    }
    return index;
}

} // namespace

UserToRoomRelationBundle::UserToRoomRelationBundle(const UserToRoomRelationSet& relations)
    : m_byUserId(indexByUser(relations)),
      m_byRoomId(indexByRoom(relations))
{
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
