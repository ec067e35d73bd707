/*
 * Puts the ids of whatever was not found, or not as expected, into fixed English sentences;
 * nothing is looked up or logged here.
 */
#include "engine/EngineError.h"

namespace EngineError {

QString msgUserNotFoundByUserId(qint64 userId)
{
    return QString("User not found by userId=%1.").arg(userId);
}

QString msgRoomNotFoundByRoomId(qint64 roomId)
{
    return QString("Room not found by roomId=%1.").arg(roomId);
}

QString msgUserToRoomRelationNotFound(qint64 userId, qint64 roomId)
{
    // Each arg fills the lowest marker still left, so the order of the calls matters: user 7 and
    // room 12 give "userId=7 and roomId=12". Numbers contain no marker, so the second call cannot
    // hit the first value.
    return QString("UserToRoomRelation not found by userId=%1 and roomId=%2.").arg(userId).arg(roomId);
}

QString msgAttachmentNotFoundByAttachmentId(qint64 attachmentId)
{
    return QString("Attachment not found by attachmentId=%1.").arg(attachmentId);
}

QString msgTextMessageNotFoundByTextMessageId(qint64 textMessageId)
{
    return QString("TextMessage not found by textMessageId=%1.").arg(textMessageId);
}

QString msgTopLevelTextMessageExpectedByTextMessageId(qint64 textMessageId)
{
    return QString("Top level TextMessage expected by textMessageId=%1.").arg(textMessageId);
}

QString msgTextMessageAlreadyExistsWithTextMessageId(qint64 textMessageId)
{
    return QString("TextMessage already exists with textMessageId=%1.").arg(textMessageId);
}

} // namespace EngineError
