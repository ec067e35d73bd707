// The memberships of users in rooms.
#pragma once

#include "engine/SubEngine.h"
#include "model/rooms/UserToRoomRelationSet.h"

class UserToRoomRelationEngine : public SubEngine
{
public:
    using SubEngine::SubEngine;

    [[nodiscard]] bool createUserToRoomRelation(const UserToRoomRelation& relation);
    bool updateUserToRoomRelation(const UserToRoomRelation& relation);

    // Each membership has its own event. To be notified are all who shared a room with the user, or, when a
    // room is emptied, all who were in it.
    bool deleteUserToRoomRelationByUserIdAndRoomId(qint64 userId, qint64 roomId);
    void deleteUserToRoomRelationsByUserId(qint64 userId);
    void deleteUserToRoomRelationsByRoomId(qint64 roomId);

    FlatSet<qint64> roomIdsByUserId(qint64 userId) const;
    FlatSet<qint64> userIdsByRoomId(qint64 roomId) const;
    // The members of all the user's rooms: he is among them, unless he has no room.
    FlatSet<qint64> userIdsByMutualRooms(qint64 userId) const;
    FlatSet<qint64> moderatorUserIdsByRoomId(qint64 roomId) const;

    UserToRoomRelation findUserToRoomRelationByUserIdAndRoomId(qint64 userId, qint64 roomId) const;
    UserToRoomRelationSet userToRoomRelationsByRoomIds(const FlatSet<qint64>& roomIds) const;
    UserToRoomRelationSet userToRoomRelationsByUserId(qint64 userId) const;
    UserToRoomRelationSet userToRoomRelationsByRoomId(qint64 roomId) const;
    UserToRoomRelationSet allUserToRoomRelations() const;

private:
    void store(const UserToRoomRelation& relation);
    void remove(qint64 userId, qint64 roomId, const FlatSet<qint64>& usersToNotify);
};
