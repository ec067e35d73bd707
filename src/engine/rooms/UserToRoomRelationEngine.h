// The memberships of users in rooms.
#pragma once

#include "engine/SubEngine.h"
#include "model/rooms/Room.h"
#include "model/rooms/UserToRoomRelationSet.h"

#include <memory>

class RoomJoiner;

class UserToRoomRelationEngine : public SubEngine
{
public:
    // The delay is that after a failure of the database.
    UserToRoomRelationEngine(const EngineContext& context, int retryMs);
    ~UserToRoomRelationEngine();

    [[nodiscard]] bool createUserToRoomRelation(const UserToRoomRelation& relation);
    // For any number of rooms: see RoomJoiner.h. Where the user is a member already, he stays as he is. The
    // report is called when he has joined them all.
    void joinRooms(qint64 userId, const FlatSet<qint64>& roomIds, const std::function<void()>& report);
    // The same for any number of members: the report is called when all have joined.
    void createLargeRoom(const Room& room, const UserToRoomRelation& founder,
                         const UserToRoomRelationSet& others, const std::function<void()>& report);
    bool updateUserToRoomRelation(const UserToRoomRelation& relation);

    // Each membership has its own event. To be notified are all who shared a room with the user, or, when a
    // room is emptied, all who were in it.
    bool deleteUserToRoomRelationByUserIdAndRoomId(qint64 userId, qint64 roomId);
    void deleteUserToRoomRelationsByUserId(qint64 userId);
    // For one of a great many memberships that end one after the other. Unless it has ended already.
    void takeOutOfRoom(qint64 userId, qint64 roomId, const FlatSet<qint64>& usersToNotify);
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

    const std::unique_ptr<RoomJoiner> m_joiner;
};
