/*
 * Listens to the engine for new messages and offers each to the push sender, once per session that
 * wants it. The wish is checked when the message is created, by isWanted() and
 * isWantedInPresentStatus(), and again by isWanted() in the callback handed to the sender. If the
 * push is no longer wanted by then, the callback answers with an empty PushDeliveryContext.
 */
#include "server/fan_out/TextMessagePushRule.h"

#include "engine/Engine.h"
#include "engine/EngineEvents.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "model/messages/TextMessage.h"
#include "push_notification_sender/PushNotificationSender.h"
#include "server/presence/PresenceStatusManager.h"
#include "server/sessions/UserSessionPool.h"

#include <QPointer>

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
    // This goes by session and not by member: one with two devices gets a push on both, if both
    // want it.
    for (const UserSession* session : m_sessions->userSessionsByRoomIds({textMessage.m_roomId})) {
        if (!isWanted(session, textMessage) || !isWantedInPresentStatus(session))
            continue;
        // The session may end while the push waits, so a QPointer holds it, which then turns null.
        // The message is a parameter and not captured, so that the check is made on the state the
        // sender passes in.
        const auto deviceIfWanted = [this, session = QPointer(session)](const TextMessage& message) {
            return session && isWanted(session, message) ? session->pushDeliveryContext()
                                                         : PushDeliveryContext();
        };
        m_sender->sendTextMessagePushNotification(textMessage, deviceIfWanted);
    }
}

bool TextMessagePushRule::isWanted(const UserSession* session, const TextMessage& textMessage) const
{
    const qint64 userId = session->userId();
    // These checks need no lookup and come first, so that the membership is fetched just for
    // sessions that pass them.
    if (session->clientDeviceToken().isEmpty() || userId == textMessage.m_userId
        || !session->userPushNotificationOptions().m_isPushNotificationsEnabled
        || textMessage.m_properties.m_textMessageReadTimestamps.contains(userId))
        return false;

    const UserToRoomRelation membership =
        m_engine->userToRoomRelationEngine()->findUserToRoomRelationByUserIdAndRoomId(userId,
                                                                                      textMessage.m_roomId);
    // The membership may have gone between the two checks; a null one means no push.
    return !membership.isNull() && !membership.m_properties.m_isNotificationsMuted;
}

bool TextMessagePushRule::isWantedInPresentStatus(const UserSession* session) const
{
    const PresenceStatus status = m_presence->finalPresenceStatusByUserId(session->userId());
    return session->userPushNotificationOptions().m_presenceStatusesWithPushEnabled.contains(status.value());
}
