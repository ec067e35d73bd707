// Who may write, change and delete messages, issues and meetings. Administrators and the room's moderators
// may change every message, anybody else at most his own.
#pragma once

#include "engine/permissions/Asker.h"
#include "model/messages/TextMessageType.h"

#include <optional>

Permission mayCreateIssues(const Asker& asker, qint64 roomId);
Permission mayCreateMeetings(const Asker& asker, qint64 roomId, bool isInDiscussion);
Permission mayCreateTextMessage(const Asker& asker, qint64 roomId, bool isInDiscussion,
                                TextMessageType type = TextMessageType::Regular);

// A new type must differ from the present one, and takes the right to create a message of that type.
Permission mayUpdateTextMessage(const Asker& asker, qint64 textMessageId,
                                std::optional<TextMessageType> newType = std::nullopt);
Permission mayDeleteTextMessage(const Asker& asker, qint64 textMessageId);

// Its priority, type, status and assignees. For an issue this is open to more members than editing is.
Permission maySetIssueProperty(const Asker& asker, qint64 textMessageId);
