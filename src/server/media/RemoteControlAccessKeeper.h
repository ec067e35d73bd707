// Remembers who may control the screen that a session shares in a room, and tells those users whenever that
// changes. A grant belongs to the session that gave it, and ends with its last connection: a phone's session
// goes on, but shares nothing any more. It also ends when either of the two users is removed from the room.
#pragma once

#include "common/FlatSet.h"

#include <QMap>
#include <QObject>

#include <map>

class ConnectionSelector;
class Engine;
class UserSession;
class UserSessionPool;

class RemoteControlAccessKeeper : public QObject
{
public:
    // For each session, in all rooms together. Neither rooms nor users need exist, so nothing else bounds
    // them.
    static constexpr qsizetype MaxGrantCount = 10'000;

    RemoteControlAccessKeeper(const Engine* engine, const UserSessionPool* sessions,
                              const ConnectionSelector* select, QObject* parent);

    // Replaces the grants of the room. False, with nothing changed, if they would be too many.
    [[nodiscard]] bool setRemoteControlEnabled(const UserSession* allower, qint64 roomId,
                                               const FlatSet<qint64>& userIds);
    void disableRemoteControlForRoom(const UserSession* allower, qint64 roomId);

    bool isRemoteControlEnabledForUserInRoom(const UserSession* allower, qint64 userId, qint64 roomId) const;

private:
    using UserIdsByRoomId = QMap<qint64, FlatSet<qint64>>;

    struct OlderFirst
    {
        bool operator()(const UserSession* a, const UserSession* b) const;
    };

    UserIdsByRoomId grantsOf(const UserSession* allower) const;
    void replaceGrants(const UserSession* allower, qint64 roomId, const FlatSet<qint64>& userIds);
    void disableRemoteControlForAllUsers(const UserSession* allower);
    void onMembershipEnded(qint64 userId, qint64 roomId);
    void onUserSessionCreated(const UserSession* session);
    void repeatGrantsTo(qint64 userId) const;

    const UserSessionPool* const m_sessions;
    const ConnectionSelector* const m_select;

    // Nothing in it is empty.
    std::map<const UserSession*, UserIdsByRoomId, OlderFirst> m_grantsByAllower;
};
