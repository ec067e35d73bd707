// Messages are written, changed and deleted. The server, which listens to the engine, has told every member
// of the room before the answer goes out.
#include "client_server_protocol/messages/TextMessages.h"
#include "common/TimeUtil.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/deletion/DeletionKeeper.h"
#include "engine/messages/TextMessageEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"

#include <QDateTime>

namespace handlers {
namespace {

// 30 * 60 * 1000 gives 1,800,000 ms, half an hour. Only a message turned into a meeting by setType
// gets it; setMeetingTime takes what the request says.
constexpr qint64 NewMeetingDurationMs = 30 * 60 * 1000;
constexpr char NotStored[] = "Cannot store TextMessage in database.";

// Some requests have always been told of a missing message without the full stop.
enum class FullStop { Present, Omitted };

// Loads the message, lets the given change work on a copy, and stores the copy only if its size is
// acceptable. An empty ResponseError means success, which updateMessage asks for with hasError().
// The change is run before this returns, so lambdas may capture their surroundings by reference.
template<class Change>
ResponseError changeMessage(qint64 textMessageId, FullStop fullStop, const RequestContext& context,
                            Change change)
{
    TextMessageEngine* messages = context.engine()->textMessageEngine();
    const TextMessage stored = messages->findTextMessageByTextMessageId(textMessageId);
    if (stored.isNull()) {
        const QString text = EngineError::msgTextMessageNotFoundByTextMessageId(textMessageId);
        // Cuts off the last character, so the engine's text has to end with the full stop.
        return ResponseError(fullStop == FullStop::Present ? text : text.chopped(1));
    }

    // The stored message stays untouched beside the copy, because its size is needed for the
    // comparison below.
    TextMessage message = stored;
    change(message);
    // One that its read marks have carried over the limit may still be changed, as long as it does not grow.
    const qsizetype size = message.serializedSize();
    // Both conditions must hold. With a limit of 1000, a message stored at 1050 may become 1050 or
    // 1020 but not 1051, and one stored at 990 may become 1000 but not 1001.
    if (size > TextMessage::MaxAcceptedSize && size > stored.serializedSize())
        return ResponseError(TextMessageTooLarge);

    return messages->updateTextMessage(message) ? ResponseError() : ResponseError(NotStored);
}

// A change that the other members are to read anew.
template<class Change>
ResponseError revise(qint64 textMessageId, FullStop fullStop, const RequestContext& context, Change change)
{
    // The change runs first and makeUnread last, so the read state is settled on the finished
    // message. Reactions go to changeMessage directly and leave it alone.
    return changeMessage(textMessageId, fullStop, context, [&](TextMessage& message) {
        change(message);
        message.makeUnread(context.userId());
    });
}

// What an author says about his message. Who has read it and who has reacted is not for him to say.
void copyAuthorsProperties(const QByteArray& bytes, TextMessageProperties& properties)
{
    // Six fields are copied one by one, and the rest of the target stays as it was: the stored
    // values in an update, the defaults in a new message. A new property that authors may set has
    // to be added here, or it is dropped without an error.
    const TextMessageProperties sent = TextMessageProperties::fromByteArray(bytes);
    properties.m_priority = sent.m_priority;
    properties.m_issueType = sent.m_issueType;
    properties.m_issueStatus = sent.m_issueStatus;
    properties.m_issueAssignees = sent.m_issueAssignees;
    properties.m_dateTimeDuration = sent.m_dateTimeDuration;
    properties.m_repliedToTextMessageId = sent.m_repliedToTextMessageId;
}

// Serves both creating and updating, whose requests have the same getters. Type, markup and text
// are replaced as a whole, not merged with what was there.
template<class Request>
void copyContent(const Request& request, TextMessage& message)
{
    message.m_textMessageType = request.textMessageType();
    message.m_textMarkupType = request.textMarkupType();
    message.m_text = request.text();
    copyAuthorsProperties(request.properties(), message.m_properties);
}

CreateTextMessageResponse createMessage(const CreateTextMessageRequest& request,
                                        const RequestContext& context)
{
    TextMessageEngine* messages = context.engine()->textMessageEngine();
    // A parent that lies in another room is answered with the same error as one that is missing,
    // so a reply always shares the room of its parent.
    const qint64 parentId = request.parentTextMessageId();
    // It may just have been deleted. Nobody could find a reply to it, its author included.
    if (TextMessage::isParentTextMessageIdDefined(parentId)
        && messages->findTextMessageByTextMessageId(parentId).m_roomId != request.roomId())
        return {request.requestId(),
                ResponseError(EngineError::msgTextMessageNotFoundByTextMessageId(parentId))};

    // The draft is never stored itself. It gathers the fields so that their size can be measured
    // before the engine is asked to write anything; the engine then builds the real message from
    // them.
    TextMessage draft;
    draft.m_isNull = false;
    copyContent(request, draft);
    // There is no older version to compare with, so the limit is strict here. A draft of exactly
    // MaxAcceptedSize still passes.
    if (draft.serializedSize() > TextMessage::MaxAcceptedSize)
        return {request.requestId(), ResponseError(TextMessageTooLarge)};

    const TextMessage message =
        messages->createTextMessage(context.userId(), request.roomId(), parentId, draft.m_textMessageType,
                                    draft.m_textMarkupType, draft.m_text, draft.m_properties);
    // The engine reports a failed write by a null message, not by an exception that would be
    // caught here.
    if (message.isNull())
        return {request.requestId(), ResponseError(NotStored)};
    // The id is taken from the engine's message, as the draft was never given one.
    return CreateTextMessageResponse(request.requestId(), message.m_textMessageId);
}

UpdateTextMessageResponse updateMessage(const UpdateTextMessageRequest& request,
                                        const RequestContext& context)
{
    // The time of editing is set only here. Changing the type, a property or a reaction does not
    // mark the message as edited.
    const ResponseError error =
        revise(request.textMessageId(), FullStop::Present, context, [&](TextMessage& message) {
            copyContent(request, message);
            message.m_properties.m_lastEditedUtcMillis = QDateTime::currentMSecsSinceEpoch();
        });
    if (error.hasError())
        return {request.requestId(), error};
    return UpdateTextMessageResponse(request.requestId(), request.textMessageId());
}

void deleteMessage(const DeleteTextMessageRequest& request, const RequestContext& context,
                   Reply<DeleteTextMessageResponse> reply)
{
    // The answer is made later, when the deletion calls back, and the request is only a reference.
    // So the lambda keeps its own copy of the id.
    const auto answer = [requestId = request.requestId()] { return DeleteTextMessageResponse(requestId); };
    context.engine()->deletionKeeper()->deleteTextMessage(request.textMessageId(), reply.sendInTurn(answer));
}

// A new issue is the requester's to deal with, and a new meeting begins now.
SetTextMessageTypeResponse setType(const SetTextMessageTypeRequest& request, const RequestContext& context)
{
    // Types other than these two change nothing but the type: an issue that becomes something else
    // keeps its assignees. Made an issue again, it loses them to the requester alone.
    const auto change = [&](TextMessage& message) {
        message.m_textMessageType = request.textMessageType();
        if (message.m_textMessageType == TextMessageType::Issue) {
            message.m_properties.m_issueAssignees = {context.userId()};
        } else if (message.m_textMessageType == TextMessageType::Meeting) {
            message.m_properties.m_dateTimeDuration =
                DateTimeDuration::of(QDateTime::currentMSecsSinceEpoch(), NewMeetingDurationMs);
        }
    };
    return {request.requestId(), revise(request.textMessageId(), FullStop::Omitted, context, change)};
}

// Builds a change that sets one property. The value is copied into the lambda, since it may come
// from a temporary that a getter returned. T is deduced from both arguments, so the property and
// the value must have exactly the same type.
template<class T>
auto setting(T TextMessageProperties::*property, const T& value)
{
    return [property, value](TextMessage& message) { message.m_properties.*property = value; };
}

SetTextMessagePriorityResponse setPriority(const SetTextMessagePriorityRequest& request,
                                           const RequestContext& context)
{
    const auto change = setting(&TextMessageProperties::m_priority, request.textMessagePriority());
    return {request.requestId(), revise(request.textMessageId(), FullStop::Omitted, context, change)};
}

SetIssueTypeResponse setIssueType(const SetIssueTypeRequest& request, const RequestContext& context)
{
    const auto change = setting(&TextMessageProperties::m_issueType, request.issueType());
    return {request.requestId(), revise(request.textMessageId(), FullStop::Omitted, context, change)};
}

SetIssueStatusResponse setIssueStatus(const SetIssueStatusRequest& request, const RequestContext& context)
{
    const auto change = setting(&TextMessageProperties::m_issueStatus, request.issueStatus());
    return {request.requestId(), revise(request.textMessageId(), FullStop::Omitted, context, change)};
}

SetIssueAssigneesResponse setAssignees(const SetIssueAssigneesRequest& request, const RequestContext& context)
{
    // The new list replaces the old one, so whoever is to stay an assignee must be named again,
    // and an empty list leaves nobody.
    const auto change = setting(&TextMessageProperties::m_issueAssignees, request.issueAssigneesUserIds());
    return {request.requestId(), revise(request.textMessageId(), FullStop::Present, context, change)};
}

SetMeetingDateTimeDurationResponse setMeetingTime(const SetMeetingDateTimeDurationRequest& request,
                                                  const RequestContext& context)
{
    // Start and duration are one value and are replaced together.
    const auto change =
        setting(&TextMessageProperties::m_dateTimeDuration, request.meetingDateTimeDuration());
    return {request.requestId(), revise(request.textMessageId(), FullStop::Omitted, context, change)};
}

SetTextMessageUserReactionResponse react(const SetTextMessageUserReactionRequest& request,
                                         const RequestContext& context)
{
    // Toggling means that the same request sent twice takes the reaction back. The size rule of
    // changeMessage holds here too: a reaction that carries the message over the limit is refused.
    const auto change = [&](TextMessage& message) {
        message.m_properties.m_textMessageUserReactions.toggleUserReaction(context.userId(),
                                                                           request.reactionUnicodeText());
        // Clients that were away find changes by comparing these times, so a reaction needs a new
        // one to be noticed.
        message.m_lastModifiedUtcMillis = TimeUtil::timeOfNextChange(message.m_lastModifiedUtcMillis);
    };
    return {request.requestId(), changeMessage(request.textMessageId(), FullStop::Present, context, change)};
}

} // namespace

// The handlers are local to this file and are reached only through these rows. Each is paired with
// the gate rule that stands before it, and the handlers themselves do not check the user's rights.
HandlerRows textMessageRows()
{
    // clang-format off
    return {
        on(gate::createMessage, createMessage),
        on(gate::rewriteMessage, updateMessage),
        on(gate::deleteMessage, deleteMessage),
        on(gate::changeMessageType, setType),
        on(gate::setIssueProperty, setPriority),
        on(gate::setIssueProperty, setIssueType),
        on(gate::setIssueProperty, setIssueStatus),
        on(gate::setIssueProperty, setAssignees),
        on(gate::setMeetingTime, setMeetingTime),
        on(gate::react, react),
    };
    // clang-format on
}

} // namespace handlers
