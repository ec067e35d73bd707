// The denials that several rules give.
#pragma once

#include "engine/EngineError.h"
#include "engine/permissions/Permission.h"

namespace denials {

// Inline, like the others here, because several source files include this header and would
// otherwise each define the function.
inline Permission noSuchUser(qint64 userId)
{
    return Permission::denied(EngineError::msgUserNotFoundByUserId(userId));
}

inline Permission noSuchRoom(qint64 roomId)
{
    return Permission::denied(EngineError::msgRoomNotFoundByRoomId(roomId));
}

inline Permission noSuchTextMessage(qint64 textMessageId)
{
    return Permission::denied(EngineError::msgTextMessageNotFoundByTextMessageId(textMessageId));
}

inline Permission noSuchAttachment(qint64 attachmentId)
{
    return Permission::denied(EngineError::msgAttachmentNotFoundByAttachmentId(attachmentId));
}

// Has the same text that Asker::isRoomModerator logs for a stranger. Both ids are plain numbers,
// so the compiler does not notice if they are swapped: the user comes first.
inline Permission notAMember(qint64 userId, qint64 roomId)
{
    return Permission::denied(EngineError::msgUserToRoomRelationNotFound(userId, roomId));
}

inline Permission notTheAuthor()
{
    return Permission::denied("Requester is not the owner of this text message");
}

} // namespace denials
