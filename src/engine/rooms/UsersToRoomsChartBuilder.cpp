/*
 * Builds a chart from the engines in three steps: the user's rooms, then all memberships of those
 * rooms, then the users he may see. The order matters, since the rooms select the memberships and
 * both select the users. Nothing is kept between calls.
 */
#include "engine/rooms/UsersToRoomsChartBuilder.h"

#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"

namespace {

// Walks both sorted sequences side by side. With users 1, 2, 3, 5 and wanted ids 2, 4, 5, a search
// finds 2, a search for 4 stops at 5 and adds nothing, and 5 then matches without a search. An id
// without a user gets no entry.
EntityIdToLastModifiedMap lastModifiedTimes(const UserSet& users, const FlatSet<qint64>& userIds)
{
    QList<IdAndTime> times;
    times.reserve(userIds.size());
    auto user = users.begin();
    for (const qint64 userId : userIds) {
        // With a room that has everybody in it, the next user is nearly always the wanted one.
        if (user == users.end() || user->m_userId != userId)
            user = users.lowerBound(userId);
        if (user != users.end() && user->m_userId == userId) {
            times.append({userId, user->m_lastModifiedUtcMillis});
            ++user;
        }
    }
    return EntityIdToLastModifiedMap(std::move(times));
}

} // namespace

UsersToRoomsChartBuilder::UsersToRoomsChartBuilder(qint64 targetUserId, const Engine* engine)
    : m_targetUserId(targetUserId),
      m_engine(engine)
{
}

UsersToRoomsChart UsersToRoomsChartBuilder::buildMasterChart() const
{
    EntityIdToLastModifiedMap rooms;
    for (const Room& room : m_engine->roomEngine()->roomsByUserId(m_targetUserId))
        rooms.insert(room.m_roomId, room.m_lastModifiedUtcMillis);

    const FlatSet<qint64> roomIds = rooms.entityIds();
    const UserToRoomRelationSet relations =
        m_engine->userToRoomRelationEngine()->userToRoomRelationsByRoomIds(roomIds);
    return UsersToRoomsChart::of(m_targetUserId, visibleUsers(roomIds, relations), rooms, relations);
}

EntityIdToLastModifiedMap UsersToRoomsChartBuilder::visibleUsers(const FlatSet<qint64>& roomIds,
                                                                 const UserToRoomRelationSet& relations) const
{
    // Looked at where they lie: copying thousands of profiles would cost more than all the rest.
    const UserSet allUsers = m_engine->userEngine()->allUsers();
    const User* target = allUsers.lookUp(m_targetUserId);
    // Without a target nobody is visible, but the chart still gets the rooms and memberships found
    // before.
    if (!target) {
        qCritical().noquote() << EngineError::msgUserNotFoundByUserId(m_targetUserId);
        return {};
    }

    // For an administrator the authors are not even looked up, as he sees every user anyway.
    const FlatSet<qint64> userIds =
        target->m_isAdmin ? allUsers.userIds() : relations.userIds().unite(targetAndAuthorIds(roomIds));
    return lastModifiedTimes(allUsers, userIds);
}

// The target is added by hand because without a room he is in no membership. Authors are added
// because they may have left the room while their messages remain. Repeated ids vanish when the
// list becomes a set.
FlatSet<qint64> UsersToRoomsChartBuilder::targetAndAuthorIds(const FlatSet<qint64>& roomIds) const
{
    QList<qint64> userIds{m_targetUserId};
    for (const qint64 roomId : roomIds)
        userIds.append(m_engine->textMessageEngine()->userIdsWhoCreatedTextMessagesInRoom(roomId).toList());
    return userIds;
}
