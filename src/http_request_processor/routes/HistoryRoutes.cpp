// Reading messages: a page of a room or of a discussion, and one message as a notification.
#include "client_server_protocol/messages/Synchronisation.h"
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "http_request_processor/json/JsonConverter.h"
#include "http_request_processor/json/PagedJson.h"
#include "http_request_processor/routes/Routes.h"
#include "http_server_core/HttpRequest.h"
#include "http_server_core/HttpServer.h"
#include "push_notification_sender/PushPayload.h"

#include <limits>

namespace routes {
namespace {

enum class Thread { Main, Discussion };

// A value that is no number reads as 0, and -1 as if there were none.
TextMessagesInRoomRequest pageRequest(qint64 roomId, qint64 parentMessageId, const HttpRequestParams& query)
{
    const QString direction = query.value("direction", QString());
    const bool isBackward = direction == "backward" || direction == "back";
    const qint64 cursor = query.value("cursor", "-1").toLongLong();
    const qint64 start = isBackward ? std::numeric_limits<qint64>::max() : 0;
    const qint32 limit = query.value("limit", "-1").toInt();
    return TextMessagesInRoomRequest(
        Request::nextRequestId(), roomId, parentMessageId, cursor == -1 ? start : cursor,
        limit == -1 ? std::numeric_limits<qint32>::max() : limit,
        isBackward ? MessageFetchDirection::Previous : MessageFetchDirection::Next);
}

QJsonObject pageToJson(const TextMessagesInRoomResponse& page, Thread thread)
{
    QHash<qint64, AttachmentSet> attachmentsByMessageId;
    for (const Attachment& attachment : page.attachments())
        attachmentsByMessageId[attachment.m_textMessageId].insert(attachment);

    QJsonArray messages;
    for (const TextMessage& message : page.textMessages()) {
        const qint64 id = message.m_textMessageId;
        if (message.isComment() == (thread == Thread::Discussion)) {
            messages.append(JsonConverter::toJson(message, attachmentsByMessageId.value(id),
                                                  page.commentCountByMessageId().value(id)));
        }
    }

    QJsonObject json = {{"roomId", page.roomId()}, {"messages", messages}};
    if (thread == Thread::Discussion)
        json.insert("parentMessageId", page.parentMessageId());
    return json;
}

qsizetype roughSizeOf(const TextMessagesInRoomResponse& page)
{
    constexpr qsizetype SizeOfKeys = 500;
    qsizetype size = 0;
    for (const TextMessage& message : page.textMessages())
        size += SizeOfKeys + message.m_text.size() + message.m_properties.serializedSize();
    for (const Attachment& attachment : page.attachments())
        size += SizeOfKeys + attachment.m_fileName.size();
    return size;
}

TextMessagesInRoomRequest requestForRest(const TextMessagesInRoomRequest& last, const TextMessageSet& page)
{
    const bool isForward = last.direction() == MessageFetchDirection::Next;
    const qint32 limit = last.maxTextMessagesLimit();
    return TextMessagesInRoomRequest(Request::nextRequestId(), last.roomId(), last.parentTextMessageId(),
                                     (isForward ? page.last() : page.first()).m_textMessageId,
                                     limit < 0 ? limit : limit - qint32(page.size()), last.direction());
}

// A response of the binary protocol need not hold all that was asked for. Its own clients ask for the rest;
// scripts would miss what is newest without knowing, so here the server does.
void readOn(const ApiCall& call, const TextMessagesInRoomRequest& request, Thread thread,
            const std::shared_ptr<PagedJson>& json)
{
    const auto onPage = [=](const ApiCall& call, const TextMessagesInRoomResponse& page) {
        // It would only take up memory, and is read again when there is a place.
        const qsizetype size = roughSizeOf(page);
        if (!call.hasPlaceFor(size))
            return call.runWithPlaceFor(size,
                                        [=](const ApiCall& call) { readOn(call, request, thread, json); });

        const auto toJson = [=] { return pageToJson(page, thread); };
        const auto answer = [json](const ApiCall& call) { call.answer(json); };
        const TextMessageSet& messages = page.textMessages();
        const bool isFirst = json->size() == 0;
        if (messages.isEmpty() && isFirst)
            return call.addPage(json, size, toJson, answer);
        // Whoever has been removed meanwhile finds nothing more, which is not the end of the room.
        if (messages.isEmpty()
            && !call.engine()->roomEngine()->isUserInRoom(call.requesterUserId(), page.roomId()))
            return call.answer(JsonResponse::internalServerError("The room can no longer be read"));
        if (messages.isEmpty())
            return answer(call);

        const TextMessagesInRoomRequest next = requestForRest(request, messages);
        call.addPage(json, size, toJson, [=](const ApiCall& call) {
            if (next.maxTextMessagesLimit() == 0)
                return answer(call);
            // A room can have gigabytes, so others have their turn between two large pages.
            call.leavePlace();
            call.runWithPlaceFor(size, [=](const ApiCall& call) { readOn(call, next, thread, json); });
        });
    };
    call.ask<TextMessagesInRoomResponse>(request, onPage);
}

void answerMessages(const ApiCall& call, qint64 roomId, qint64 parentMessageId, Thread thread)
{
    const TextMessagesInRoomRequest request = pageRequest(roomId, parentMessageId, call.request().query());
    const bool isForward = request.direction() == MessageFetchDirection::Next;
    const auto order = isForward ? PagedJson::Order::Ascending : PagedJson::Order::Descending;
    readOn(call, request, thread,
           std::make_shared<PagedJson>(order, call.context()->server()->spoolMemory()));
}

void answerPushPayload(const ApiCall& call, const TextMessagesResponse& response)
{
    if (response.textMessages().isEmpty())
        return call.answer(JsonResponse::notFound("TextMessage not found"));

    const PushPayload payload = PushPayload::textMessage(call.engine(), response.textMessages().first());
    const QByteArray serverId = call.engine()->serverPropertyEngine()->serverId();
    call.answer(QJsonObject{{"payload", payload.toJson(serverId, call.requesterUserId())}});
}

} // namespace

void getTextMessages(const ApiCall& call, qint64 roomId)
{
    answerMessages(call, roomId, call.request().query().value("parent", "0").toLongLong(), Thread::Main);
}

// A message that does not exist is in room 0, which the gate refuses like any room of others.
void getComments(const ApiCall& call, qint64 parentMessageId)
{
    const TextMessage parent =
        call.engine()->textMessageEngine()->findTextMessageByTextMessageId(parentMessageId);
    answerMessages(call, parent.m_roomId, parentMessageId, Thread::Discussion);
}

void getPushPayload(const ApiCall& call, qint64 messageId)
{
    call.ask<TextMessagesResponse>(TextMessagesRequest(Request::nextRequestId(), {messageId}),
                                   answerPushPayload);
}

} // namespace routes
