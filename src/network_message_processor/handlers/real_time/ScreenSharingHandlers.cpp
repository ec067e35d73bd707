// A screen shown to a room, and the mouse and keyboard of those who may control it. The server looks into
// neither frames nor input.
#include "client_server_protocol/messages/ScreenSharing.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"
#include "server/TarnelServer.h"
#include "server/media/RemoteControlAccessKeeper.h"
#include "server/sessions/ConnectionSelector.h"
#include "server/sessions/UserSessionPool.h"

namespace handlers {
namespace {

// The publisher's other sessions are among them.
TcpConnectionList viewersOf(const UserSession* publisher, qint64 roomId, const RequestContext& context)
{
    TcpConnectionList viewers = context.server()->connectionSelector()->connectionsByRoomId(roomId);
    // The publisher sees his own frames only if the echo setting of his session is on. Otherwise
    // just the publishing session is taken out, by its session id.
    if (!publisher->userSessionDiagnosticSettings().m_isScreenSharingEchoEnabled)
        viewers.removeAllByUserSessionId(publisher->userSessionId());
    return viewers;
}

SendScreenVideoFrameResponse relayFrame(const SendScreenVideoFrameRequest& request,
                                        const RequestContext& context)
{
    // The session is needed for its echo setting. Without one no frame is sent, yet the request is
    // still answered as usual.
    if (const UserSession* session = context.findRequesterSession()) {
        viewersOf(session, request.roomId(), context)
            .sendToAll(
                ScreenVideoFrameEvent(request.roomId(), context.userId(), request.screenVideoFrameData()));
    }
    return SendScreenVideoFrameResponse(request.requestId());
}

KeyFrameForScreenSharingRequiredResponse
askForKeyFrame(const KeyFrameForScreenSharingRequiredRequest& request, const RequestContext& context)
{
    const ConnectionSelector* selector = context.server()->connectionSelector();
    // The request names the publisher by user and not by session, so the event goes to all his
    // connections, with the room id to tell which sharing is meant.
    selector->connectionsByUserId(request.screenPublisherUserId())
        .sendToAll(KeyFrameForScreenSharingRequiredEvent(request.roomId()));
    return KeyFrameForScreenSharingRequiredResponse(request.requestId());
}

void finishSharing(const NotifyScreenSharingFinishedCommand& command, const RequestContext& context)
{
    const UserSession* session = context.findRequesterSession();
    if (!session)
        return;
    // Remote control is switched off before the viewers are told, so by the time they hear of the
    // end the grants for this room have been withdrawn.
    context.server()->remoteControlAccessKeeper()->disableRemoteControlForRoom(session, command.roomId());
    viewersOf(session, command.roomId(), context)
        .sendToAll(ScreenSharingFinishedEvent(command.roomId(), context.userId()));
}

SetRemoteControlEnabledResponse grantControl(const SetRemoteControlEnabledRequest& request,
                                             const RequestContext& context)
{
    const UserSession* session = context.findRequesterSession();
    RemoteControlAccessKeeper* keeper = context.server()->remoteControlAccessKeeper();
    // The keeper's refusal is the only case answered with an error. Without a session nothing is
    // granted, but the response is the normal one.
    if (session && !keeper->setRemoteControlEnabled(session, request.roomId(), request.enabledUserIds()))
        return {request.requestId(), ResponseError("Too many users with remote control.")};
    return SetRemoteControlEnabledResponse(request.requestId());
}

// Input passes two checks: the sender must be the master named in the event, and the slave's
// session must have granted him control in that room. What fails either is dropped without an
// answer.
void relayInput(const RemoteUserInputEvent& event, const RequestContext& context)
{
    if (event.masterUserId() != context.userId())
        return;

    const RemoteControlAccessKeeper* keeper = context.server()->remoteControlAccessKeeper();
    // The grant is asked for session by session, so of several sessions of the slave only those
    // that gave control receive the input.
    for (const UserSession* session :
         context.server()->userSessionPool()->userSessionsByUserId(event.slaveUserId())) {
        TcpConnection* connection = session->connection();
        // A session in the pool may have no connection, hence the check before sending.
        if (connection
            && keeper->isRemoteControlEnabledForUserInRoom(session, context.userId(), event.roomId()))
            connection->sendToClient(event);
    }
}

} // namespace

// Only sending frames has a gate of its own. For remote input the checks stand in relayInput,
// which must keep them.
HandlerRows screenSharingRows()
{
    // clang-format off
    return {
        on(gate::shareScreen, relayFrame),
        on(gate::always, askForKeyFrame),
        on(gate::always, finishSharing),
        on(gate::always, grantControl),
        on(gate::always, relayInput),
    };
    // clang-format on
}

} // namespace handlers
