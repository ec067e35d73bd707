/*
 * Reads and changes memberships through the DAO, which holds them: this class keeps no copy. Each
 * single change runs through store or remove, which write to the database, then tell the change
 * counter, and only then is the event announced. A listener that reads in answer to the event
 * therefore finds the new state, and answers kept under an older version are already out of date.
 * Joins of any size are handed to the RoomJoiner.
 */
#include "engine/rooms/UserToRoomRelationEngine.h"

#include "engine/ChangeCounter.h"
#include "engine/EngineError.h"
#include "engine/EngineEvents.h"
#include "engine/rooms/RoomJoiner.h"
#include "storage/Storage.h"
#include "storage/UserToRoomRelationDao.h"

UserToRoomRelationEngine::UserToRoomRelationEngine(const EngineContext& context, int retryMs)
    : SubEngine(context),
      m_joiner(std::make_unique<RoomJoiner>(context, retryMs))
{
}

// Defined here because the header only declares RoomJoiner, and the unique_ptr needs the complete
// type to delete it.
UserToRoomRelationEngine::~UserToRoomRelationEngine() = default;

// Refuses a second membership for the same pair, since store would silently replace the first one
// along with its properties. The user and the room must both exist before anything is written.
bool UserToRoomRelationEngine::createUserToRoomRelation(const UserToRoomRelation& relation)
{
    if (!findUserToRoomRelationByUserIdAndRoomId(relation.m_userId, relation.m_roomId).isNull())
        return refuse("UserToRoomRelation already exists");
    if (!checkUserExists(relation.m_userId) || !checkRoomExists(relation.m_roomId))
        return false;

    store(relation);
    announce(UserToRoomRelationCreatedEngineEvent(relation.m_userId, relation.m_roomId));
    return true;
}

void UserToRoomRelationEngine::joinRooms(qint64 userId, const FlatSet<qint64>& roomIds,
                                         const std::function<void()>& report)
{
    m_joiner->join(userId, roomIds, report);
}

void UserToRoomRelationEngine::createLargeRoom(const Room& room, const UserToRoomRelation& founder,
                                               const UserToRoomRelationSet& others,
                                               const std::function<void()>& report)
{
    m_joiner->createRoom(room, founder, others, report);
}

// The membership must exist already: without this check, store would create it, and listeners
// would hear of an update to something they never saw created.
bool UserToRoomRelationEngine::updateUserToRoomRelation(const UserToRoomRelation& relation)
{
    if (findUserToRoomRelationByUserIdAndRoomId(relation.m_userId, relation.m_roomId).isNull())
        return refuse(EngineError::msgUserToRoomRelationNotFound(relation.m_userId, relation.m_roomId));

    store(relation);
    announce(UserToRoomRelationUpdatedEngineEvent(relation.m_userId, relation.m_roomId));
    return true;
}

bool UserToRoomRelationEngine::deleteUserToRoomRelationByUserIdAndRoomId(qint64 userId, qint64 roomId)
{
    if (findUserToRoomRelationByUserIdAndRoomId(userId, roomId).isNull())
        return refuse(EngineError::msgUserToRoomRelationNotFound(userId, roomId));

    // The users to notify are looked up before the removal. Afterwards, those who shared only this
    // room with the user would be missing.
    remove(userId, roomId, userIdsByMutualRooms(userId));
    return true;
}

// The list is made once, before the first removal, and goes with every event. If user 1 shares
// room 7 with 2 and room 8 with 3, both events name 1, 2 and 3. Asked for anew after leaving room
// 7, the list would lack 2.
void UserToRoomRelationEngine::deleteUserToRoomRelationsByUserId(qint64 userId)
{
    const FlatSet<qint64> usersToNotify = userIdsByMutualRooms(userId);
    for (const qint64 roomId : roomIdsByUserId(userId))
        remove(userId, roomId, usersToNotify);
}

// The caller brings the list, because by the time of a later removal the earlier ones have already
// shrunk the mutual rooms. A membership that is gone is passed over without a refusal or an event.
void UserToRoomRelationEngine::takeOutOfRoom(qint64 userId, qint64 roomId,
                                             const FlatSet<qint64>& usersToNotify)
{
    if (!findUserToRoomRelationByUserIdAndRoomId(userId, roomId).isNull())
        remove(userId, roomId, usersToNotify);
}

// The members are read once and serve both as the list to remove and as those to notify, so each
// event also names the members removed before it.
void UserToRoomRelationEngine::deleteUserToRoomRelationsByRoomId(qint64 roomId)
{
    const FlatSet<qint64> memberIds = userIdsByRoomId(roomId);
    for (const qint64 userId : memberIds)
        remove(userId, roomId, memberIds);
}

FlatSet<qint64> UserToRoomRelationEngine::roomIdsByUserId(qint64 userId) const
{
    return userToRoomRelationsByUserId(userId).roomIds();
}

FlatSet<qint64> UserToRoomRelationEngine::userIdsByRoomId(qint64 roomId) const
{
    return userToRoomRelationsByRoomId(roomId).userIds();
}

FlatSet<qint64> UserToRoomRelationEngine::userIdsByMutualRooms(qint64 userId) const
{
    return m_storage->userToRoomRelationDao()->userIdsByMutualRooms(userId);
}

// Reads all memberships of the room and picks the moderators out here, so the cost grows with the
// number of members.
FlatSet<qint64> UserToRoomRelationEngine::moderatorUserIdsByRoomId(qint64 roomId) const
{
    FlatSet<qint64> moderatorIds;
    for (const UserToRoomRelation& relation : userToRoomRelationsByRoomId(roomId)) {
        if (relation.m_properties.m_isModerator)
            moderatorIds.insert(relation.m_userId);
    }
    return moderatorIds;
}

// Gives a null relation where there is no membership, and the checks before each change rely on
// that.
UserToRoomRelation UserToRoomRelationEngine::findUserToRoomRelationByUserIdAndRoomId(qint64 userId,
                                                                                     qint64 roomId) const
{
    return m_storage->userToRoomRelationDao()->findUserToRoomRelationByUserIdAndRoomId(userId, roomId);
}

UserToRoomRelationSet
UserToRoomRelationEngine::userToRoomRelationsByRoomIds(const FlatSet<qint64>& roomIds) const
{
    return m_storage->userToRoomRelationDao()->selectUserToRoomRelationsByRoomIds(roomIds);
}

UserToRoomRelationSet UserToRoomRelationEngine::userToRoomRelationsByUserId(qint64 userId) const
{
    return m_storage->userToRoomRelationDao()->selectUserToRoomRelationsByUserId(userId);
}

UserToRoomRelationSet UserToRoomRelationEngine::userToRoomRelationsByRoomId(qint64 roomId) const
{
    return m_storage->userToRoomRelationDao()->selectUserToRoomRelationsByRoomId(roomId);
}

UserToRoomRelationSet UserToRoomRelationEngine::allUserToRoomRelations() const
{
    return m_storage->userToRoomRelationDao()->selectAllUserToRoomRelations();
}

// Inserts or replaces without asking, so the callers check first whether the membership exists.
// They also announce, as only they know whether it was created or updated.
void UserToRoomRelationEngine::store(const UserToRoomRelation& relation)
{
    m_storage->userToRoomRelationDao()->insertOrReplaceUserToRoomRelation(relation);
    m_changes->membershipChanged(relation.m_userId, relation.m_roomId);
}

void UserToRoomRelationEngine::remove(qint64 userId, qint64 roomId, const FlatSet<qint64>& usersToNotify)
{
    m_storage->userToRoomRelationDao()->deleteUserToRoomRelationByUserIdAndRoomId(userId, roomId);
    m_changes->membershipChanged(userId, roomId);
    announce(UserToRoomRelationDeletedEngineEvent(userId, roomId, usersToNotify));
}
