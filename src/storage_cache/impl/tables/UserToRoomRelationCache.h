// The memberships, held whole, and who shares a room with whom.
#pragma once

#include "model/rooms/UserToRoomRelationBundle.h"
#include "storage/UserToRoomRelationDao.h"
#include "storage_cache/impl/tables/Lazy.h"

#include <QCache>

namespace storage_cache_impl {

class UserToRoomRelationCache final : public UserToRoomRelationDao
{
public:
    // Told when a user joins or leaves a room, but not when the properties of a membership change.
    using Observer = std::function<void(qint64 userId, qint64 roomId)>;

    UserToRoomRelationCache(UserToRoomRelationDao* dao, Observer onJoinedOrLeft);

    void insertOrReplaceUserToRoomRelation(const UserToRoomRelation& relation) override;
    void deleteUserToRoomRelationByUserIdAndRoomId(qint64 userId, qint64 roomId) override;

    UserToRoomRelationSet selectUserToRoomRelationsByUserId(qint64 userId) override
    {
        return m_bundle->selectByUserId(userId);
    }
    UserToRoomRelationSet selectUserToRoomRelationsByRoomId(qint64 roomId) override
    {
        return m_bundle->selectByRoomId(roomId);
    }
    UserToRoomRelationSet selectUserToRoomRelationsByRoomIds(const FlatSet<qint64>& roomIds) override
    {
        return m_bundle->selectByRoomIds(roomIds);
    }
    UserToRoomRelationSet selectAllUserToRoomRelations() override { return m_bundle->all(); }
    UserToRoomRelation findUserToRoomRelationByUserIdAndRoomId(qint64 userId, qint64 roomId) override
    {
        return m_bundle->findByUserIdAndRoomId(userId, roomId);
    }

    FlatSet<qint64> userIdsByMutualRooms(qint64 userId) override;

    void clear();
    QString toString() const;

private:
    bool isMember(qint64 userId, qint64 roomId);
    void noteJoinedOrLeft(qint64 userId, qint64 roomId);
    FlatSet<qint64> collectMutualUserIds(qint64 userId);

    UserToRoomRelationDao* m_dao;
    Observer m_onJoinedOrLeft;
    Lazy<UserToRoomRelationBundle> m_bundle;
    QCache<qint64, FlatSet<qint64>> m_mutualUserIdsByUserId; // each costs as much as it has ids
};

} // namespace storage_cache_impl
