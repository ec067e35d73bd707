/*
 * Keeps the grants in one map, by allowing session and then by room, and leads each change of them
 * through replaceGrants, which stores the new users and tells those who are in or have dropped
 * out. Calls from outside, the loss of a last connection, the end of a session and the end of a
 * membership all arrive there. A user who logs in later has the grants that include him sent
 * again.
 */
#include "server/media/RemoteControlAccessKeeper.h"

#include "client_server_protocol/messages/ScreenSharing.h"
#include "engine/Engine.h"
#include "engine/EngineEvents.h"
#include "server/sessions/ConnectionSelector.h"
#include "server/sessions/UserSessionPool.h"

#include <QTimer>

using client_server_protocol::RemoteControlEnabledEvent;

// The address breaks a tie of two sessions made in the same millisecond. A lookup reads the
// sessions in the map, so an entry must go before its session is destroyed, which the
// constructor's connections see to.
bool RemoteControlAccessKeeper::OlderFirst::operator()(const UserSession* a, const UserSession* b) const
{
    return std::pair(a->createdUtcMillis(), a) < std::pair(b->createdUtcMillis(), b);
}

RemoteControlAccessKeeper::RemoteControlAccessKeeper(const Engine* engine, const UserSessionPool* sessions,
                                                     const ConnectionSelector* select, QObject* parent)
    : QObject(parent),
      m_sessions(sessions),
      m_select(select)
{
    connect(sessions, &UserSessionPool::userSessionCreated, this,
            &RemoteControlAccessKeeper::onUserSessionCreated);
    for (const auto signal : {&UserSessionPool::lastConnectionForUserSessionIsAboutToBeDestroyed,
                              &UserSessionPool::userSessionIsAboutToBeDestroyed})
        connect(sessions, signal, this, &RemoteControlAccessKeeper::disableRemoteControlForAllUsers);
    connect(engine, &Engine::engineEvent, this, [this](const EngineEvent& event) {
        visit(event, [this](const UserToRoomRelationDeletedEngineEvent& e) {
            onMembershipEnded(e.userId(), e.roomId());
        });
    });
}

bool RemoteControlAccessKeeper::setRemoteControlEnabled(const UserSession* allower, qint64 roomId,
                                                        const FlatSet<qint64>& userIds)
{
    // The room's old grants make way for the new. With 9,990 granted in all, 20 of them here, a
    // new set of 30 gives 30 - 20 + 9,990 = 10,000 and passes; 31 would not.
    qsizetype count = userIds.size() - grantsOf(allower).value(roomId).size();
    for (const UserIdsByRoomId grants = grantsOf(allower); const FlatSet<qint64>& granted : grants)
        count += granted.size();
    if (count > MaxGrantCount)
        return false;
    replaceGrants(allower, roomId, userIds);
    return true;
}

void RemoteControlAccessKeeper::disableRemoteControlForRoom(const UserSession* allower, qint64 roomId)
{
    replaceGrants(allower, roomId, {});
}

bool RemoteControlAccessKeeper::isRemoteControlEnabledForUserInRoom(const UserSession* allower, qint64 userId,
                                                                    qint64 roomId) const
{
    return grantsOf(allower).value(roomId).contains(userId);
}

// A copy, so that callers can go through it while replaceGrants changes or erases the entry. No
// entry is made for a session without grants.
RemoteControlAccessKeeper::UserIdsByRoomId
RemoteControlAccessKeeper::grantsOf(const UserSession* allower) const
{
    const auto found = m_grantsByAllower.find(allower);
    return found == m_grantsByAllower.end() ? UserIdsByRoomId() : found->second;
}

void RemoteControlAccessKeeper::replaceGrants(const UserSession* allower, qint64 roomId,
                                              const FlatSet<qint64>& userIds)
{
    const FlatSet<qint64> oldUserIds = grantsOf(allower).value(roomId);
    // Also keeps operator[] below from making an entry for a session that has nothing to remove.
    if (userIds == oldUserIds)
        return;

    UserIdsByRoomId& grants = m_grantsByAllower[allower];
    if (userIds.isEmpty())
        grants.remove(roomId);
    else
        grants.insert(roomId, userIds);
    if (grants.isEmpty())
        m_grantsByAllower.erase(allower);

    // From users 1 and 2 to 2 and 3, both 2 and 3 get the new set, though 2 had the right before,
    // and 1 gets an empty one.
    m_select->connectionsByUserIds(userIds).sendToAll(
        RemoteControlEnabledEvent(allower->userId(), roomId, userIds));
    m_select->connectionsByUserIds(oldUserIds.without(userIds))
        .sendToAll(RemoteControlEnabledEvent(allower->userId(), roomId, ControllingUserIds()));
}

void RemoteControlAccessKeeper::disableRemoteControlForAllUsers(const UserSession* allower)
{
    for (const QList<qint64> roomIds = grantsOf(allower).keys(); const qint64 roomId : roomIds)
        disableRemoteControlForRoom(allower, roomId);
}

void RemoteControlAccessKeeper::onMembershipEnded(qint64 userId, qint64 roomId)
{
    // Gathered first, because replaceGrants may erase an entry of the map, and that would break a
    // loop over it.
    QList<const UserSession*> allowers;
    for (const auto& [allower, grants] : m_grantsByAllower) {
        if (grants.contains(roomId))
            allowers.append(allower);
    }
    for (const UserSession* allower : allowers) {
        // A session whose own user is out loses all its grants in the room; the others lose him
        // alone.
        if (allower->userId() == userId)
            disableRemoteControlForRoom(allower, roomId);
        else
            replaceGrants(allower, roomId, grantsOf(allower).value(roomId).without({userId}));
    }
}

void RemoteControlAccessKeeper::onUserSessionCreated(const UserSession* session)
{
    if (m_grantsByAllower.empty())
        return;

    // Not at once: the login has yet to bind its connection.
    QTimer::singleShot(0, this, [this, userSessionId = session->userSessionId()] {
        // Looked up by id, as the session may have ended before the timer fires.
        if (const UserSession* created = m_sessions->findUserSessionByUserSessionId(userSessionId))
            repeatGrantsTo(created->userId());
    });
}

void RemoteControlAccessKeeper::repeatGrantsTo(qint64 userId) const
{
    const TcpConnectionList connections = m_select->connectionsByUserId(userId);
    for (const auto& [allower, grants] : m_grantsByAllower) {
        for (auto room = grants.begin(); room != grants.end(); ++room) {
            if (room->contains(userId))
                connections.sendToAll(RemoteControlEnabledEvent(allower->userId(), room.key(), *room));
        }
    }
}
