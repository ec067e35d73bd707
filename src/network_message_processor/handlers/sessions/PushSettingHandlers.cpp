// What a device tells its session about push notifications, and what it must know to receive them.
// An administrator can try whether they arrive.
#include "client_server_protocol/messages/PushNotifications.h"
#include "client_server_protocol/messages/ServerOptions.h"
#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"
#include "push_notification_sender/PushNotificationSender.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSession.h"
#include "server/sessions/UserSessionPool.h"

namespace handlers {
namespace {

// A token stands for one device, so the user's other sessions with it are stale. An empty one is no
// exception. But a session that is ending itself ends no others: the device may have logged in again.
SetClientDeviceTokenResponse setClientDeviceToken(const SetClientDeviceTokenRequest& request,
                                                  const RequestContext& context)
{
    UserSession* session = context.findRequesterSession();
    if (!session)
        return SetClientDeviceTokenResponse(request.requestId());

    session->setClientDeviceToken(request.clientDeviceToken());
    if (session->isEnding())
        return SetClientDeviceTokenResponse(request.requestId());
    for (UserSession* other : context.server()->userSessionPool()->userSessionsByUserId(session->userId())) {
        if (other != session && other->clientDeviceToken() == request.clientDeviceToken())
            other->end();
    }
    return SetClientDeviceTokenResponse(request.requestId());
}

SetPushNotificationEncryptionKeyResponse
setEncryptionKey(const SetPushNotificationEncryptionKeyRequest& request, const RequestContext& context)
{
    if (UserSession* session = context.findRequesterSession())
        session->setPushNotificationEncryptionKey(request.encryptionKey());
    else
        qCritical() << "UserSession not found";
    return SetPushNotificationEncryptionKeyResponse(request.requestId());
}

SetUserPushNotificationOptionsResponse setPushOptions(const SetUserPushNotificationOptionsRequest& request,
                                                      const RequestContext& context)
{
    if (UserSession* session = context.findRequesterSession())
        session->setUserPushNotificationOptions(request.userPushNotificationOptions());
    else
        qCritical() << "UserSession not found";
    return SetUserPushNotificationOptionsResponse(request.requestId());
}

FirebaseOptionsResponse firebaseOptions(const FirebaseOptionsRequest& request, const RequestContext& context)
{
    const auto options = context.engine()->serverPropertyEngine()->serverPushNotificationOptions();
    return FirebaseOptionsResponse(request.requestId(), options.toFirebaseOptions());
}

// The answer says nothing of their delivery.
TestPushNotificationResponse testPush(const TestPushNotificationRequest& request,
                                      const RequestContext& context)
{
    const UserSessionPool* pool = context.server()->userSessionPool();
    const QList<UserSession*> sessions = request.target() == PushNotificationTarget::SenderOnly
                                             ? pool->userSessionsByUserId(context.userId())
                                             : pool->allUserSessions();
    for (const UserSession* session : sessions)
        context.server()->pushNotificationSender()->sendTestPushNotification(session->pushDevice());
    return TestPushNotificationResponse(request.requestId());
}

} // namespace

HandlerRows pushSettingRows()
{
    return {
        on(gate::always, setClientDeviceToken), on(gate::always, setEncryptionKey),
        on(gate::always, setPushOptions),       on(gate::always, firebaseOptions),
        on(gate::adminOnly, testPush),
    };
}

} // namespace handlers
