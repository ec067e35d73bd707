// Messages are written, marked as read and deleted.
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "http_request_processor/api/JsonBody.h"
#include "http_request_processor/routes/PlainMessage.h"
#include "http_request_processor/routes/Routes.h"
#include "http_server_core/HttpRequest.h"

namespace routes {

void postTextMessageToRoom(const ApiCall& call, qint64 roomId)
{
    const auto post = [roomId](const ApiCall& call, const QString& text) {
        call.askAndAcknowledge(plainMessage(roomId, text));
    };
    JsonBody::readMessageText(call, call.request().body()->data(), post);
}

void postTextMessageToUser(const ApiCall& call, qint64 userId)
{
    const Room room = call.engine()->roomEngine()->findPrivateRoomByUserIds(call.requesterUserId(), userId);
    if (room.isNull())
        return call.answer(JsonResponse::badRequest("Private Room not found"));
    postTextMessageToRoom(call, room.m_roomId);
}

// A message that does not exist is in room 0, which the gate refuses like any room of others.
void postComment(const ApiCall& call, qint64 parentMessageId)
{
    const auto post = [parentMessageId](const ApiCall& call, const QString& text) {
        const TextMessage parent =
            call.engine()->textMessageEngine()->findTextMessageByTextMessageId(parentMessageId);
        call.askAndAcknowledge(plainMessage(parent.m_roomId, text, parentMessageId));
    };
    JsonBody::readMessageText(call, call.request().body()->data(), post);
}

// Without a time of its own the mark gets the present one.
void postReadMark(const ApiCall& call, qint64 messageId)
{
    call.askAndAcknowledge(
        SetTextMessagesReadTimestampsRequest(Request::nextRequestId(), {messageId}, /*readTimestamps=*/{}));
}

void deleteTextMessage(const ApiCall& call, qint64 messageId)
{
    call.askAndAcknowledge(DeleteTextMessageRequest(Request::nextRequestId(), messageId));
}

} // namespace routes
