// What users let each other know of the moment: whether they are there, that they are typing, that they want
// attention. Nothing of it is stored.
#include "client_server_protocol/messages/Calls.h"
#include "client_server_protocol/messages/Presence.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"
#include "push_notification_sender/PushNotificationSender.h"
#include "server/TarnelServer.h"
#include "server/presence/PresenceStatusManager.h"
#include "server/sessions/ConnectionSelector.h"
#include "server/sessions/UserSessionPool.h"

namespace handlers {
namespace {

// Answers who is present, takes in a user's status and a session's idle state, and passes typing
// and nudges on. A status query is narrowed first to the users the requester may see, which is
// everybody for an admin and otherwise himself and those who share a room with him, and then to
// the ids he asked for. Typing and nudges go out over connections picked by the connection
// selector, and a nudge goes also as a push notification to sessions that have a device token.
FlatSet<qint64> userIdsVisibleTo(const User& user, const Engine* engine)
{
    if (user.m_isAdmin)
        return engine->userEngine()->allUsers().userIds();

    FlatSet<qint64> userIds = engine->userToRoomRelationEngine()->userIdsByMutualRooms(user.m_userId);
    // Added by hand so that a user's own status is among the visible ones even if he shares no
    // room with anybody.
    userIds.insert(user.m_userId);
    return userIds;
}

PresenceStatusesResponse presenceStatuses(const PresenceStatusesRequest& request,
                                          const RequestContext& context)
{
    // The whole user is needed here, not just the id, because the admin flag decides whom he may
    // see.
    const User requester = context.engine()->userEngine()->findUserByUserId(context.userId());
    // A requester who is not found gets an empty list instead of an error; only the log tells the
    // difference.
    if (requester.isNull()) {
        qCritical().noquote() << EngineError::msgUserNotFoundByUserId(context.userId());
        return PresenceStatusesResponse(request.requestId(), PresenceStatuses());
    }

    FlatSet<qint64> userIds = userIdsVisibleTo(requester, context.engine());
    // An empty list of ids means no filter. With {1, 2, 3} visible, a request for {2, 9} is
    // answered for 2 alone, and a request without ids for all three. Ids out of sight are left out
    // silently.
    if (!request.userIds().isEmpty())
        userIds = userIds.intersected(request.userIds());

    const PresenceStatusManager* presence = context.server()->presenceStatusManager();
    PresenceStatuses statuses;
    for (const qint64 userId : userIds)
        statuses.insert(statuses.cend(), userId, presence->finalPresenceStatusByUserId(userId));
    return PresenceStatusesResponse(request.requestId(), statuses);
}

SetPresenceStatusResponse setPresenceStatus(const SetPresenceStatusRequest& request,
                                            const RequestContext& context)
{
    if (const UserSession* session = context.findRequesterSession()) {
        // The status is set for the user id, not for the session that sent it.
        context.server()->presenceStatusManager()->setUserDefinedPresenceStatus(session->userId(),
                                                                                request.presenceStatus());
    }
    return SetPresenceStatusResponse(request.requestId());
}

// Unlike the presence status, the idle state is put on the requesting session itself, so it has to
// be reported by each session of a user separately.
SetIdleStateResponse setIdleState(const SetIdleStateRequest& request, const RequestContext& context)
{
    if (UserSession* session = context.findRequesterSession())
        session->setIdleState(request.isIdleState());
    return SetIdleStateResponse(request.requestId());
}

// Nobody types in another's name. The sender's other sessions hear of it like the rest of the room.
void relayTyping(const TypingStateBroadcast& broadcast, const RequestContext& context)
{
    const UserSession* session = context.findRequesterSession();
    if (!session || broadcast.userId() != session->userId())
        return;

    TcpConnectionList receivers =
        context.server()->connectionSelector()->connectionsByRoomId(broadcast.roomId());
    // Removal goes by session, not by user: if A types on his first session, his second session
    // and B still get the broadcast.
    receivers.removeAllByUserSessionId(session->userSessionId());
    receivers.sendToAll(broadcast);
}

SendNudgeResponse sendNudge(const SendNudgeRequest& request, const RequestContext& context)
{
    // Only members of the room can be nudged. With members {1, 2, 3} and named users {2, 7} the
    // nudge goes to 2, and the response does not mention 7.
    const FlatSet<qint64> nudgedIds = context.engine()
                                          ->userToRoomRelationEngine()
                                          ->userIdsByRoomId(request.roomId())
                                          .intersected(request.userIds());
    context.server()->connectionSelector()->connectionsByUserIds(nudgedIds).sendToAll(
        NudgeEvent(request.roomId(), context.userId()));

    // Also to a phone that has just been sent the event.
    PushNotificationSender* pushes = context.server()->pushNotificationSender();
    // Goes by session, so a user with two sessions that have device tokens is sent two
    // notifications.
    for (const UserSession* session : context.server()->userSessionPool()->userSessionsByUserIds(nudgedIds)) {
        if (!session->clientDeviceToken().isEmpty())
            pushes->sendNudgePushNotification(context.userId(), request.roomId(), session->pushDevice());
    }
    return SendNudgeResponse(request.requestId());
}

} // namespace

// Typing and nudges reach other users at once and have gates of their own; the other three share
// the general one.
HandlerRows presenceRows()
{
    // clang-format off
    return {
        on(gate::always, presenceStatuses),
        on(gate::always, setPresenceStatus),
        on(gate::always, setIdleState),
        on(gate::typing, relayTyping),
        on(gate::nudge, sendNudge),
    };
    // clang-format on
}

} // namespace handlers
