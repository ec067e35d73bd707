#include "server/fan_out/TextMessagePushRule.h"

#include "engine/Engine.h"
#include "engine/EngineEvents.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "model/messages/TextMessage.h"
#include "push_notification_sender/PushNotificationSender.h"
#include "server/presence/PresenceStatusManager.h"
#include "server/sessions/UserSessionPool.h"

namespace {

// Asked when the push leaves: whoever has logged out by then, or lost his account, is not to read on.
PushDevice deviceOf(const UserSession* session, const UserSessionPool* sessions)
{
    return [sessions, userSessionIdHash = session->userSessionIdHash()] {
        const UserSession* session = sessions->findUserSessionByUserSessionIdHash(userSessionIdHash);
        return session ? session->pushDeliveryContext() : PushDeliveryContext();
    };
}

} // namespace

TextMessagePushRule::TextMessagePushRule(const Engine* engine, const UserSessionPool* sessions,
                                         const PresenceStatusManager* presence,
                                         PushNotificationSender* sender, QObject* parent)
    : QObject(parent),
      m_engine(engine),
      m_sessions(sessions),
      m_presence(presence),
      m_sender(sender)
{
    connect(engine, &Engine::engineEvent, this, [this](const EngineEvent& event) {
        visit(event, [this](const TextMessagesCreatedEngineEvent& created) {
            for (const TextMessage& textMessage : created.textMessages())
                onTextMessageCreated(textMessage);
        });
    });
}

void TextMessagePushRule::onTextMessageCreated(const TextMessage& textMessage)
{
    if (!m_engine->serverPropertyEngine()
             ->serverPushNotificationOptions()
             .isPushNotificationsEnabledForAndroidOrIOS())
        return;
    for (const UserSession* session : m_sessions->userSessionsByRoomIds({textMessage.m_roomId})) {
        if (isEligible(session, textMessage))
            m_sender->sendTextMessagePushNotification(textMessage, deviceOf(session, m_sessions));
    }
}

bool TextMessagePushRule::isEligible(const UserSession* session, const TextMessage& textMessage) const
{
    const qint64 userId = session->userId();
    if (session->clientDeviceToken().isEmpty() || userId == textMessage.m_userId)
        return false;

    const UserToRoomRelation membership =
        m_engine->userToRoomRelationEngine()->findUserToRoomRelationByUserIdAndRoomId(userId,
                                                                                      textMessage.m_roomId);
    if (membership.m_properties.m_isNotificationsMuted)
        return false;

    const UserPushNotificationOptions& options = session->userPushNotificationOptions();
    const PresenceStatus status = m_presence->finalPresenceStatusByUserId(userId);
    return options.m_isPushNotificationsEnabled
           && options.m_presenceStatusesWithPushEnabled.contains(status.value());
}
