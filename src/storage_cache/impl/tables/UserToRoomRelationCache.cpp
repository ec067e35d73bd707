#include "storage_cache/impl/tables/UserToRoomRelationCache.h"

namespace storage_cache_impl {

// 64 MB. One room with everybody in it makes the answers for all users grow with the square of their number.
constexpr qsizetype MaxHeldMutualUserIds = 8'000'000;

UserToRoomRelationCache::UserToRoomRelationCache(UserToRoomRelationDao* dao, Observer onJoinedOrLeft)
    : m_dao(dao),
      m_onJoinedOrLeft(std::move(onJoinedOrLeft)),
      m_bundle([dao] { return UserToRoomRelationBundle(dao->selectAllUserToRoomRelations()); }),
      m_mutualUserIdsByUserId(MaxHeldMutualUserIds)
{
}

void UserToRoomRelationCache::insertOrReplaceUserToRoomRelation(const UserToRoomRelation& relation)
{
    const bool wasMember = isMember(relation.m_userId, relation.m_roomId);
    m_dao->insertOrReplaceUserToRoomRelation(relation);
    m_bundle->insert(relation);
    if (!wasMember)
        noteJoinedOrLeft(relation.m_userId, relation.m_roomId);
}

void UserToRoomRelationCache::deleteUserToRoomRelationByUserIdAndRoomId(qint64 userId, qint64 roomId)
{
    const bool wasMember = isMember(userId, roomId);
    m_dao->deleteUserToRoomRelationByUserIdAndRoomId(userId, roomId);
    m_bundle->removeByUserIdAndRoomId(userId, roomId);
    if (wasMember)
        noteJoinedOrLeft(userId, roomId);
}

FlatSet<qint64> UserToRoomRelationCache::userIdsByMutualRooms(qint64 userId)
{
    if (const FlatSet<qint64>* held = m_mutualUserIdsByUserId.object(userId))
        return *held;
    const FlatSet<qint64> userIds = collectMutualUserIds(userId);
    if (!userIds.isEmpty())
        m_mutualUserIdsByUserId.insert(userId, new FlatSet<qint64>(userIds), userIds.size());
    return userIds;
}

void UserToRoomRelationCache::clear()
{
    m_bundle.clear();
    m_mutualUserIdsByUserId.clear();
}

QString UserToRoomRelationCache::toString() const
{
    ToStringHelper text("UserToRoomRelationCache");
    if (const UserToRoomRelationBundle* bundle = m_bundle.peek())
        text.append("m_bundlePtr->toString()", bundle->toString());
    return text.toString();
}

bool UserToRoomRelationCache::isMember(qint64 userId, qint64 roomId)
{
    return !m_bundle->findByUserIdAndRoomId(userId, roomId).isNull();
}

void UserToRoomRelationCache::noteJoinedOrLeft(qint64 userId, qint64 roomId)
{
    m_mutualUserIdsByUserId.clear();
    m_onJoinedOrLeft(userId, roomId);
}

// The members of the largest room, often most of the answer, are in order already and stay out of the
// sorting.
FlatSet<qint64> UserToRoomRelationCache::collectMutualUserIds(qint64 userId)
{
    UserToRoomRelationSet largestRoom;
    QList<qint64> otherIds;
    for (const UserToRoomRelation& own : m_bundle->selectByUserId(userId)) {
        UserToRoomRelationSet room = m_bundle->selectByRoomId(own.m_roomId);
        if (room.size() > largestRoom.size())
            std::swap(room, largestRoom);
        for (const UserToRoomRelation& member : room)
            otherIds.append(member.m_userId);
    }
    return largestRoom.userIds().unite(std::move(otherIds));
}

} // namespace storage_cache_impl
