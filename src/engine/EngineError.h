// One wording for the commonest failures: in the engine's log, in the reason of a denied permission and in
// the error that a client gets.
#pragma once

#include <QString>

namespace EngineError {

QString msgUserNotFoundByUserId(qint64 userId);
QString msgRoomNotFoundByRoomId(qint64 roomId);
QString msgUserToRoomRelationNotFound(qint64 userId, qint64 roomId);
QString msgAttachmentNotFoundByAttachmentId(qint64 attachmentId);
QString msgTextMessageNotFoundByTextMessageId(qint64 textMessageId);
QString msgTopLevelTextMessageExpectedByTextMessageId(qint64 textMessageId);
QString msgTextMessageAlreadyExistsWithTextMessageId(qint64 textMessageId);

} // namespace EngineError
