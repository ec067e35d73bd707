/*
 * Narrows the sessions of a message's room down to those whose device should get a push. The
 * setting for the whole server is asked first, then isEligible() for each session.
 */
#include "server/impl/TextMessagePushRule.h"

#include "engine/Engine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "model/messages/TextMessage.h"
#include "server/PresenceStatusManager.h"
#include "server/TarnelServer.h"
#include "server/UserSessionPool.h"

namespace {

bool isEligible(const UserSession* session, const TextMessage& textMessage)
{
    const qint64 userId = session->userId();
    // Without a token the device cannot be reached, and nobody is notified of his own message.
    if (session->clientDeviceToken().isEmpty() || userId == textMessage.m_userId)
        return false;

    const TarnelServer* server = session->server();
    const UserToRoomRelation membership =
        server->engine()->userToRoomRelationEngine()->findUserToRoomRelationByUserIdAndRoomId(
            userId, textMessage.m_roomId);
    if (membership.m_properties.m_isNotificationsMuted)
        return false;

    const UserPushNotificationOptions& options = session->userPushNotificationOptions();
    const PresenceStatus status = server->presenceStatusManager()->finalPresenceStatusByUserId(userId);
    // Both must hold: with pushes on for the device, but the present status not among those
    // chosen, there is none.
    return options.m_isPushNotificationsEnabled
           && options.m_presenceStatusesWithPushEnabled.contains(status.value());
}

} // namespace

QList<UserSession*> sessionsEligibleForPushNotification(const TarnelServer* server,
                                                        const TextMessage& textMessage)
{
    const ServerPushNotificationOptions options =
        server->engine()->serverPropertyEngine()->serverPushNotificationOptions();
    if (!options.isPushNotificationsEnabledForAndroidOrIOS())
        return {};

    QList<UserSession*> sessions = server->userSessionPool()->userSessionsByRoomIds({textMessage.m_roomId});
    // Shrinks a list of its own, not the pool. The pointers left in it are not owned, and hold
    // only while the sessions live.
    sessions.removeIf([&](const UserSession* session) { return !isEligible(session, textMessage); });
    return sessions;
}
