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
namespace {

// Hands on the room in place of the user, so that the functions for rooms serve here unchanged.
// Without such a room the call is answered here and the next step never runs; no room is created.
// The step is a plain function pointer, so a lambda with captures does not fit.
void inPrivateRoomWith(qint64 userId, const ApiCall& call, void (*then)(const ApiCall&, qint64 roomId))
{
    const Room room = call.engine()->roomEngine()->findPrivateRoomByUserIds(call.requesterUserId(), userId);
    if (room.isNull())
        return call.answer(JsonResponse::badRequest("Private Room not found"));
    then(call, room.m_roomId);
}

// A message that does not exist is in room 0, which the gate refuses like any room of others.
qint64 roomIdOf(const ApiCall& call, qint64 messageId)
{
    return call.engine()->textMessageEngine()->findTextMessageByTextMessageId(messageId).m_roomId;
}

} // namespace

void judgeTextMessageToRoom(const ApiCall& call, qint64 roomId)
{
    // Has to be built like the message in postTextMessageToRoom, with only the text left open, or
    // the gate would judge something other than what is posted later.
    call.judge(plainMessage(roomId, AnyText));
}

void postTextMessageToRoom(const ApiCall& call, qint64 roomId)
{
    // Holds the room's number by value, since it may run after this function has returned.
    const auto post = [roomId](const ApiCall& call, const QString& text) {
        call.askAndAcknowledge(plainMessage(roomId, text));
    };
    JsonBody::readMessageText(call, call.request().body()->bytes(), post);
}

void judgeTextMessageToUser(const ApiCall& call, qint64 userId)
{
    inPrivateRoomWith(userId, call, judgeTextMessageToRoom);
}

void postTextMessageToUser(const ApiCall& call, qint64 userId)
{
    // Looks the room up anew rather than relying on what judgeTextMessageToUser found.
    inPrivateRoomWith(userId, call, postTextMessageToRoom);
}

void judgeComment(const ApiCall& call, qint64 parentMessageId)
{
    // The parent is passed on as well, so this is judged as a comment and not as a message of its
    // own in the room.
    call.judge(plainMessage(roomIdOf(call, parentMessageId), AnyText, parentMessageId));
}

void postComment(const ApiCall& call, qint64 parentMessageId)
{
    const auto post = [parentMessageId](const ApiCall& call, const QString& text) {
        // The room is looked up only now that the text has been read. If the parent is gone by
        // then, the request names room 0 and not the room where it once was.
        call.askAndAcknowledge(plainMessage(roomIdOf(call, parentMessageId), text, parentMessageId));
    };
    JsonBody::readMessageText(call, call.request().body()->bytes(), post);
}

// Without a time of its own the mark gets the present one.
void postReadMark(const ApiCall& call, qint64 messageId)
{
    call.askAndAcknowledge(
        SetTextMessagesReadTimestampsRequest(Request::nextRequestId(), {messageId}, /*readTimestamps=*/{}));
}

void deleteTextMessage(const ApiCall& call, qint64 messageId)
{
    // The message's number is enough here; unlike for a comment, no room is looked up first.
    call.askAndAcknowledge(DeleteTextMessageRequest(Request::nextRequestId(), messageId));
}

} // namespace routes
