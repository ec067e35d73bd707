/*
 * Looks up what the permission rules need to know about one user. Nothing is remembered between
 * calls: each goes to the engines again, so two calls in one rule may see different states if a
 * write comes between them. The yes-or-no questions are built on the find methods and take a null
 * result as no.
 */
#include "engine/permissions/Asker.h"

#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/permissions/PermissionUtil.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"

GlobalPermissions Asker::globalPermissions() const
{
    return PermissionUtil::finalPersonalGlobalPermissions(m_userId, m_engine);
}

RoomPermissions Asker::permissionsIn(qint64 roomId) const
{
    return PermissionUtil::finalPersonalRoomPermissions(m_userId, roomId, m_engine);
}

// The admin flag alone is not enough: an admin with any status but Active gets false, as does an
// unknown user.
bool Asker::isActiveAdmin() const
{
    const User user = findUser(m_userId);
    return !user.isNull() && user.m_isAdmin && user.m_status == UserStatus::Active;
}

bool Asker::isMemberOf(qint64 roomId) const
{
    return !findMembership(m_userId, roomId).isNull();
}

// Where strangers are an ordinary case, ask isMemberOf first, as mayAttachToExistingTextMessage
// does; otherwise each of them leaves a critical log entry.
bool Asker::isRoomModerator(qint64 roomId) const
{
    const UserToRoomRelation membership = findMembership(m_userId, roomId);
    if (membership.isNull()) {
        qCritical().noquote() << EngineError::msgUserToRoomRelationNotFound(m_userId, roomId);
        return false;
    }
    return membership.m_properties.m_isModerator;
}

User Asker::findUser(qint64 userId) const
{
    return m_engine->userEngine()->findUserByUserId(userId);
}

Room Asker::findRoom(qint64 roomId) const
{
    return m_engine->roomEngine()->findRoomByRoomId(roomId);
}

UserToRoomRelation Asker::findMembership(qint64 userId, qint64 roomId) const
{
    return m_engine->userToRoomRelationEngine()->findUserToRoomRelationByUserIdAndRoomId(userId, roomId);
}

TextMessage Asker::findTextMessage(qint64 textMessageId) const
{
    return m_engine->textMessageEngine()->findTextMessageByTextMessageId(textMessageId);
}

Attachment Asker::findAttachment(qint64 attachmentId) const
{
    return m_engine->attachmentEngine()->findAttachmentByAttachmentId(attachmentId);
}
