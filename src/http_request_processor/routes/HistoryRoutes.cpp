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
#include "http_server_core/HttpResponse.h"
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
        size += SizeOfKeys + message.serializedSize();
    for (const Attachment& attachment : page.attachments())
        size += SizeOfKeys + attachment.m_fileName.size();
    return size;
}

// What the pages have in common, and those that have been asked for already.
struct Reading
{
    Thread m_thread;
    std::shared_ptr<PagedJson> m_earlierPages; // null as long as there is but one
};

void keepPage(const ApiCall& call, const TextMessagesInRoomResponse& page, const Reading& reading,
              const ApiCall::Step<>& then)
{
    const auto keep = [=] {
        return reading.m_earlierPages->add(JsonResponse(pageToJson(page, reading.m_thread)).body());
    };
    call.onPool<bool>(keep, [=](const ApiCall& call, bool isKept) {
        if (isKept)
            then(call);
        else
            call.answer(JsonResponse::noDiskSpaceError());
    });
}

void answerWithLastPage(const ApiCall& call, const TextMessagesInRoomResponse& page, const Reading& reading)
{
    const auto& [thread, earlierPages] = reading;
    if (!earlierPages)
        return call.answerOfSize(roughSizeOf(page), [page, thread] { return pageToJson(page, thread); });

    keepPage(call, page, reading, [pages = earlierPages](const ApiCall& call) {
        call.onPool<bool>([pages] { return pages->finish(); },
                          [pages](const ApiCall& call, bool isWhole) {
                              if (isWhole)
                                  call.response()->send(pages->takeFile());
                              else
                                  call.answer(JsonResponse::noDiskSpaceError());
                          });
    });
}

TextMessagesInRoomRequest requestForRest(const TextMessagesInRoomRequest& last, const TextMessageSet& page)
{
    const bool isForward = last.direction() == MessageFetchDirection::Next;
    const qint32 limit = last.maxTextMessagesLimit();
    return TextMessagesInRoomRequest(Request::nextRequestId(), last.roomId(), last.parentTextMessageId(),
                                     (isForward ? page.last() : page.first()).m_textMessageId,
                                     limit < 0 ? limit : limit - qint32(page.size()), last.direction());
}

// A response of the binary protocol holds what fits into a frame. Its own clients ask for the rest; scripts
// would miss what is newest without knowing, so here the server does.
void askForRest(const ApiCall& call, const TextMessagesInRoomRequest& request,
                const TextMessagesInRoomResponse& page, Reading reading)
{
    if (page.textMessages().isEmpty())
        return answerWithLastPage(call, page, reading);
    const TextMessagesInRoomRequest next = requestForRest(request, page.textMessages());
    if (next.maxTextMessagesLimit() == 0)
        return answerWithLastPage(call, page, reading);

    const auto onNextPage = [=](const ApiCall& call, const TextMessagesInRoomResponse& nextPage) mutable {
        if (nextPage.textMessages().isEmpty()) {
            // Whoever has been removed meanwhile finds nothing more, which is not the end of the room.
            if (call.engine()->roomEngine()->isUserInRoom(call.requesterUserId(), next.roomId()))
                return answerWithLastPage(call, page, reading);
            return call.answer(JsonResponse::internalServerError("The room can no longer be read"));
        }
        if (!reading.m_earlierPages) {
            const bool isForward = next.direction() == MessageFetchDirection::Next;
            reading.m_earlierPages = std::make_shared<PagedJson>(isForward ? PagedJson::Order::Ascending
                                                                           : PagedJson::Order::Descending);
        }
        keepPage(call, page, reading,
                 [=](const ApiCall& call) { askForRest(call, next, nextPage, reading); });
    };
    call.ask<TextMessagesInRoomResponse>(next, onNextPage);
}

void askForMessages(const ApiCall& call, qint64 roomId, qint64 parentMessageId, Thread thread)
{
    const TextMessagesInRoomRequest request = pageRequest(roomId, parentMessageId, call.request().query());
    call.ask<TextMessagesInRoomResponse>(request, [=](const ApiCall& call, const auto& page) {
        askForRest(call, request, page, {thread, nullptr});
    });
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
    askForMessages(call, roomId, call.request().query().value("parent", "0").toLongLong(), Thread::Main);
}

// A message that does not exist is in room 0, which the gate refuses like any room of others.
void getComments(const ApiCall& call, qint64 parentMessageId)
{
    const TextMessage parent =
        call.engine()->textMessageEngine()->findTextMessageByTextMessageId(parentMessageId);
    askForMessages(call, parent.m_roomId, parentMessageId, Thread::Discussion);
}

void getPushPayload(const ApiCall& call, qint64 messageId)
{
    call.ask<TextMessagesResponse>(TextMessagesRequest(Request::nextRequestId(), {messageId}),
                                   answerPushPayload);
}

} // namespace routes
