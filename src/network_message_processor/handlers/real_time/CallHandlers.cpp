// Ringing, accepting and ending. A call exists only in its clients: the server passes the news on and
// remembers nothing of it but the pushes that have yet to leave. The voices go through the UDP relay.
#include "client_server_protocol/messages/Calls.h"
#include "client_server_protocol/messages/PushNotifications.h"
#include "engine/Engine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"
#include "push_notification_sender/PushNotificationSender.h"
#include "server/TarnelServer.h"
#include "server/sessions/ConnectionSelector.h"
#include "server/sessions/UserSessionPool.h"

namespace handlers {
namespace {

// Each costs an event and a log line, and a request has room for a million.
constexpr qsizetype MaxReportedWrongCallees = 1000;

// The callee takes the place of the one who ended the call, and the requester that of the caller,
// as in the event that endCall sends. So a client learns of a failed callee in the same form as of
// a hang-up.
void tellCaller(const StartCallRequest& request, const RequestContext& context, qint64 calleeUserId,
                CallEndReason reason)
{
    const CallEndedEvent event(request.roomId(), calleeUserId, reason, context.userId());
    context.sendToRequester(event);
    qDebug() << "Sent:" << event.toString();
}

void sendVoIPPushNotification(const StartCallRequest& request, const RequestContext& context,
                              const UserSession* callee)
{
    // Without a token this device is passed over. Only the log tells of it; the caller gets no
    // event.
    if (callee->voIpDeviceToken().isEmpty()) {
        qCritical() << "voIpDeviceToken is empty";
        return;
    }
    context.server()->pushNotificationSender()->sendVoIpPushNotification(request.roomId(), context.userId(),
                                                                         callee->pushDevice());
    qDebug().nospace() << "Sent VoIP push to user " << callee->userId() << " for incoming call from user "
                       << context.userId() << " in room " << request.roomId();
}

// Each session of the callee is reached in its own way: a connected one by an event, one without a
// connection by a push. With a connected desktop and a sleeping phone, both happen.
void ring(const StartCallRequest& request, const RequestContext& context, qint64 calleeUserId)
{
    const QList<UserSession*> sessions =
        context.server()->userSessionPool()->userSessionsByUserId(calleeUserId);
    // Only a callee with no session at all is reported to the caller as not logged in.
    if (sessions.isEmpty())
        return tellCaller(request, context, calleeUserId, CallEndReason::CalleeIsNotLoggedInError);

    const IncomingCallEvent event(request.roomId(), context.userId());
    for (const UserSession* session : sessions) {
        if (TcpConnection* connection = session->connection()) {
            connection->sendToClient(event);
            qDebug() << "Sent:" << event.toString();
        } else {
            sendVoIPPushNotification(request, context, session);
        }
    }
}

// A member may call a hundred thousand others. Whoever has left the room before his turn comes does not hear
// of it.
Prompt<StartCallResponse> startCall(StartCallRequest request, RequestContext context)
{
    const Engine* engine = context.engine();
    // The caller is taken out, so if he names himself he is reported as a wrong callee and not
    // rung.
    FlatSet<qint64> others = engine->userToRoomRelationEngine()->userIdsByRoomId(request.roomId());
    others.remove(context.userId());

    // With members 1, 2, 3 and 4, caller 1 and callees 1, 2, 3 and 9, the wrong ones are 1 and 9,
    // while 2 and 3 are called. Of 1500 wrong callees the first 1000 are reported and the others
    // passed over in silence.
    const QList<qint64> wrong =
        request.calleeUserIds().without(others).toList().mid(0, MaxReportedWrongCallees);
    for (const qint64 userId : wrong) {
        tellCaller(request, context, userId, CallEndReason::CalleeIsWrongError);
        // Others may be served here, so the request and the context are taken by value: they must
        // outlast the pauses.
        co_await giveWay();
    }
    // This set is fixed before the first ring, which is why membership is asked again for each
    // callee in the loop. Those found to have left are reported without regard to the limit above.
    const FlatSet<qint64> callees = request.calleeUserIds().intersected(others);
    for (const qint64 userId : callees) {
        if (engine->roomEngine()->isUserInRoom(userId, request.roomId()))
            ring(request, context, userId);
        else
            tellCaller(request, context, userId, CallEndReason::CalleeIsWrongError);
        co_await giveWay();
    }
    // The answer is the same however many callees failed, since failures are told by events of
    // their own. It follows when the last callee has been dealt with.
    co_return StartCallResponse(request.requestId());
}

// The callee's other devices hear of it too, and stop ringing.
AcceptCallResponse acceptCall(const AcceptCallRequest& request, const RequestContext& context)
{
    const ConnectionSelector* selector = context.server()->connectionSelector();
    const OutgoingMessage event =
        CallAcceptedEvent(request.roomId(), context.userId(), request.callerUserId());
    selector->connectionsByUserId(request.callerUserId()).sendToAll(event);

    TcpConnectionList otherDevices = selector->connectionsByUserId(context.userId());
    // The accepting device learns the outcome from the response, so it is taken out of the list
    // before the event is sent.
    otherDevices.removeAll(context.findRequesterConnection());
    otherDevices.sendToAll(event);
    // Events reach only connected devices. This call is for the pushes, which are named by room,
    // caller and callee.
    context.server()->pushNotificationSender()->stopRinging(request.roomId(), request.callerUserId(),
                                                            context.userId());
    return AcceptCallResponse(request.requestId());
}

// A member may hang up even when he has lost the right to call.
EndCallResponse endCall(const EndCallRequest& request, const RequestContext& context)
{
    // Since the gate lets everybody through, membership is checked here. To someone outside the
    // room nothing is sent and no ringing is stopped, yet he gets the usual response.
    if (context.engine()->roomEngine()->isUserInRoom(context.userId(), request.roomId())) {
        context.server()
            ->connectionSelector()
            ->connectionsByRoomId(request.roomId())
            .sendToAll(CallEndedEvent(request.roomId(), context.userId(), request.callEndReason(),
                                      request.callerUserId()));
        context.server()->pushNotificationSender()->stopRinging(request.roomId(), request.callerUserId(),
                                                                context.userId());
    }
    return EndCallResponse(request.requestId());
}

SetVoIPDeviceTokenResponse setVoIpDeviceToken(const SetVoIPDeviceTokenRequest& request,
                                              const RequestContext& context)
{
    // If the session is gone by now, the token is dropped and the response is the same.
    if (UserSession* session = context.findRequesterSession())
        session->setVoIpDeviceToken(request.voIPDeviceToken());
    return SetVoIPDeviceTokenResponse(request.requestId());
}

} // namespace

// Starting and accepting need the right to call. Ending does not, and makes its own check of
// membership.
HandlerRows callRows()
{
    return {
        on(gate::call, startCall),
        on(gate::call, acceptCall),
        on(gate::always, endCall),
        on(gate::always, setVoIpDeviceToken),
    };
}

} // namespace handlers
