// Has a push notification about each new message sent to the devices that want one: those of the room's other
// members, unless the member has muted the room, or has turned pushes off for that device or for his present
// status. None while the server has pushes off.
//
// A push may wait for minutes. So all this is asked again when it leaves, and whether the member has read the
// message by then. Only the status counts as it was: who has looked in for a moment has read nothing.
#pragma once

#include <QObject>

class Engine;
class PresenceStatusManager;
class PushNotificationSender;
class UserSession;
class UserSessionPool;
struct TextMessage;

class TextMessagePushRule : public QObject
{
public:
    TextMessagePushRule(const Engine* engine, const UserSessionPool* sessions,
                        const PresenceStatusManager* presence, PushNotificationSender* sender,
                        QObject* parent);

private:
    void onTextMessageCreated(const TextMessage& textMessage);
    bool isWanted(const UserSession* session, const TextMessage& textMessage) const;
    bool isWantedInPresentStatus(const UserSession* session) const;

    const Engine* const m_engine;
    const UserSessionPool* const m_sessions;
    const PresenceStatusManager* const m_presence;
    PushNotificationSender* const m_sender;
};
