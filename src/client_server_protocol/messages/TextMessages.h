// Writing text messages, and what may be changed about one: its text, its reactions, and the details of
// issues and meetings, which are text messages too.
#pragma once

#include "client_server_protocol/Message.h"
#include "model/messages/DateTimeDuration.h"
#include "model/messages/IssueStatus.h"
#include "model/messages/IssueType.h"
#include "model/messages/TextMarkupType.h"
#include "model/messages/TextMessage.h"
#include "model/messages/TextMessagePriority.h"
#include "model/messages/TextMessageType.h"

namespace client_server_protocol {

// The limit of the text, and of the properties. The handler measures both together, but to do that it has to
// parse the properties, and few bytes on the wire could make that long work.
inline constexpr char TextMessageTooLarge[] = "TextMessage is too large.";
inline constexpr SizeLimit TextMessageLimit(TextMessage::MaxAcceptedSize, TextMessageTooLarge);

// A parent id of 0 posts to the room itself, any other to the discussion under that message.
REQUEST(CreateTextMessageRequest, (qint64, roomId), (qint64, parentTextMessageId),
        (TextMessageType, textMessageType), (TextMarkupType, textMarkupType),
        (QString, text, .limit = TextMessageLimit),
        (QByteArray, properties, .sizeAs = "length()", .limit = TextMessageLimit));
RESPONSE(CreateTextMessageResponse, (qint64, createdTextMessageId, .initial = -1));

// A text that is too long already may still be made shorter.
REQUEST(UpdateTextMessageRequest, (qint64, textMessageId, .initial = -1), (TextMessageType, textMessageType),
        (TextMarkupType, textMarkupType), (QString, text, .limit = SizeLimit::JudgedByHandler),
        (QByteArray, properties, .sizeAs = "size()", .limit = TextMessageLimit));
RESPONSE(UpdateTextMessageResponse, (qint64, updatedTextMessageId, .initial = -1));

REQUEST(DeleteTextMessageRequest, (qint64, textMessageId));
RESPONSE(DeleteTextMessageResponse);

EVENT(TextMessageCreatedEvent, (TextMessage, textMessage, .hasEmptyItemAfter = true));
EVENT(TextMessageChangedEvent, (TextMessage, textMessage, .hasEmptyItemAfter = true));
EVENT(TextMessageDeletedEvent, (qint64, textMessageId));

EVENT(TypingStateBroadcast, (qint64, userId), (qint64, roomId), (bool, isTyping),
      (qint64, editingTextMessageId, .initial = -1, .readIf = atLeast<4>, .otherwise = -1),
      (qint64, extraId, .readIf = atLeast<5>, .otherwise = -1, .isHidden = true));

// Takes the reaction back if the requester has given it already. One that is too long changes nothing.
REQUEST(SetTextMessageUserReactionRequest, (qint64, textMessageId, .initial = -1),
        (QString, reactionUnicodeText, .limit = SizeLimit::JudgedByHandler));
RESPONSE(SetTextMessageUserReactionResponse);

REQUEST(SetTextMessageTypeRequest, (qint64, textMessageId, .initial = -1),
        (TextMessageType, textMessageType));
RESPONSE(SetTextMessageTypeResponse);

REQUEST(SetTextMessagePriorityRequest, (qint64, textMessageId, .initial = -1),
        (TextMessagePriority, textMessagePriority));
RESPONSE(SetTextMessagePriorityResponse);

REQUEST(SetIssueTypeRequest, (qint64, textMessageId, .initial = -1), (IssueType, issueType));
RESPONSE(SetIssueTypeResponse);

REQUEST(SetIssueStatusRequest, (qint64, textMessageId, .initial = -1), (IssueStatus, issueStatus));
RESPONSE(SetIssueStatusResponse);

REQUEST(SetIssueAssigneesRequest, (qint64, textMessageId, .initial = -1),
        (FlatSet<qint64>, issueAssigneesUserIds));
RESPONSE(SetIssueAssigneesResponse);

REQUEST(SetMeetingDateTimeDurationRequest, (qint64, textMessageId, .initial = -1),
        (DateTimeDuration, meetingDateTimeDuration, .mustNotBeNull = true));
RESPONSE(SetMeetingDateTimeDurationResponse);

} // namespace client_server_protocol
