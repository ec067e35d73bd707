// The rules of the gate for requests that no single permission rule decides.
#pragma once

#include "common/FlatSet.h"
#include "engine/permissions/Asker.h"
#include "model/messages/TextMessageType.h"

#include <QDateTime>

namespace client_server_protocol {
class CreateTextMessageRequest;
}

namespace gate {

// In place of a message id: the one that the asker wrote last in the room.
inline constexpr qint64 OwnLatestTextMessageId = -1;

// A client sends a file as a message and, right after it, an attachment. For so long the two count as one.
inline constexpr qint64 NewTextMessageMaxAgeMs = 14'999;

// Everybody may see his own sessions, and an administrator those of all.
Permission mayListSessions(const Asker& asker, qint64 targetUserId);

// A message without text is there to carry files, so it takes the right to send them as well.
Permission mayPost(const Asker& asker, const client_server_protocol::CreateTextMessageRequest& request);

// An edit always names a type, mostly the one that the message has.
Permission mayRewrite(const Asker& asker, qint64 textMessageId, TextMessageType type);

// An unknown message passes: the handler has an answer of its own for it.
Permission mayReact(const Asker& asker, qint64 textMessageId);

// Null if there is none. The room counts only for OwnLatestTextMessageId.
TextMessage findTextMessageToAttachTo(const Asker& asker, qint64 roomId, qint64 textMessageId);

// A request may name a million, so the handler asks for the others, and serves everybody else meanwhile.
Permission mayDownloadFirstAttachment(const Asker& asker, const FlatSet<qint64>& attachmentIds);

// Whoever attaches to a message of his own that is new or has no text is sending a file. To attach to any
// other is to add one, which takes another right.
Permission mayAttach(const Asker& asker, qint64 roomId, qint64 textMessageId,
                     qint64 nowUtcMillis = QDateTime::currentMSecsSinceEpoch());

} // namespace gate
