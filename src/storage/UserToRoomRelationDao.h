// The memberships of users in rooms.
#pragma once

#include "model/rooms/UserToRoomRelation.h"
#include "model/rooms/UserToRoomRelationSet.h"

class UserToRoomRelationDao
{
public:
    virtual ~UserToRoomRelationDao() = default;

    virtual void insertOrReplaceUserToRoomRelation(const UserToRoomRelation& relation) = 0;
    virtual void deleteUserToRoomRelationByUserIdAndRoomId(qint64 userId, qint64 roomId) = 0;

    virtual UserToRoomRelationSet selectUserToRoomRelationsByUserId(qint64 userId) = 0;
    virtual UserToRoomRelationSet selectUserToRoomRelationsByRoomId(qint64 roomId) = 0;
    virtual UserToRoomRelationSet selectUserToRoomRelationsByRoomIds(const FlatSet<qint64>& roomIds) = 0;
    virtual UserToRoomRelationSet selectAllUserToRoomRelations() = 0;
    virtual UserToRoomRelation findUserToRoomRelationByUserIdAndRoomId(qint64 userId, qint64 roomId) = 0;

    // The members of all the user's rooms. For a user without a room the database answers with himself alone,
    // the cache with nobody.
    virtual FlatSet<qint64> userIdsByMutualRooms(qint64 userId) = 0;
};
