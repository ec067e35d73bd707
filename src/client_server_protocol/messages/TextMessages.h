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

// A parent id of 0 posts to the room itself, any other to the discussion under that message.
REQUEST(CreateTextMessageRequest, (qint64, roomId), (qint64, parentTextMessageId),
        (TextMessageType, textMessageType), (TextMarkupType, textMarkupType), (QString, text),
        (QByteArray, properties, .sizeAs = "length()"));
RESPONSE(CreateTextMessageResponse, (qint64, createdTextMessageId, .initial = -1));

REQUEST(UpdateTextMessageRequest, (qint64, textMessageId, .initial = -1), (TextMessageType, textMessageType),
        (TextMarkupType, textMarkupType), (QString, text), (QByteArray, properties, .sizeAs = "size()"));
RESPONSE(UpdateTextMessageResponse, (qint64, updatedTextMessageId, .initial = -1));

REQUEST(DeleteTextMessageRequest, (qint64, textMessageId));
RESPONSE(DeleteTextMessageResponse);

EVENT(TextMessageCreatedEvent, (TextMessage, textMessage, .hasEmptyItemAfter = true));
EVENT(TextMessageChangedEvent, (TextMessage, textMessage, .hasEmptyItemAfter = true));
EVENT(TextMessageDeletedEvent, (qint64, textMessageId));

EVENT(TypingStateBroadcast, (qint64, userId), (qint64, roomId), (bool, isTyping),
      (qint64, editingTextMessageId, .initial = -1, .readIf = atLeast<4>, .otherwise = -1),
      (qint64, extraId, .readIf = atLeast<5>, .otherwise = -1, .isHidden = true));

// Takes the reaction back if the requester has given it already.
REQUEST(SetTextMessageUserReactionRequest, (qint64, textMessageId, .initial = -1),
        (QString, reactionUnicodeText));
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
