// The user who wants to do something. A permission rule is a plain function of him and of what he wants it
// for. It reads the engine afresh, changes nothing, and the first of its checks that decides is the answer:
//
//     const Permission permission = mayDeleteRoom(Asker(userId, engine), roomId);
//
// The rules stand in the ...Rules.h of this folder. To follow an answer over time, see PermissionWatcher.h.
#pragma once

#include "engine/permissions/Permission.h"

class Engine;
struct Attachment;
struct GlobalPermissions;
struct Room;
struct RoomPermissions;
struct TextMessage;
struct User;
struct UserToRoomRelation;

class Asker
{
public:
    Asker(qint64 userId, const Engine* engine) : m_userId(userId), m_engine(engine) {}

    qint64 userId() const { return m_userId; }
    const Engine* engine() const { return m_engine; }

    // The final ones: see PermissionUtil.h.
    GlobalPermissions globalPermissions() const;
    RoomPermissions permissionsIn(qint64 roomId) const;

    bool isActiveAdmin() const;
    bool isMemberOf(qint64 roomId) const;
    // Whatever his status. Somebody who is not even a member is logged.
    bool isRoomModerator(qint64 roomId) const;

    // Each is null where there is none.
    User findUser(qint64 userId) const;
    Room findRoom(qint64 roomId) const;
    UserToRoomRelation findMembership(qint64 userId, qint64 roomId) const;
    TextMessage findTextMessage(qint64 textMessageId) const;
    Attachment findAttachment(qint64 attachmentId) const;

private:
    qint64 m_userId;
    const Engine* m_engine;
};
