// Finds the devices that want a push notification about a new message: those of the room's other members,
// unless the member has muted the room, or has turned pushes off for that device or for his present status.
// None while the server has pushes off.
#pragma once

#include <QObject>

class Engine;
class PresenceStatusManager;
class UserSession;
class UserSessionPool;
struct TextMessage;

class TextMessagePushRule : public QObject
{
    Q_OBJECT

public:
    TextMessagePushRule(const Engine* engine, const UserSessionPool* sessions,
                        const PresenceStatusManager* presence, QObject* parent);

signals:
    void textMessagePushNotificationDue(const TextMessage& textMessage, UserSession* session);

private:
    void onTextMessageCreated(const TextMessage& textMessage);
    bool isEligible(const UserSession* session, const TextMessage& textMessage) const;

    const Engine* const m_engine;
    const UserSessionPool* const m_sessions;
    const PresenceStatusManager* const m_presence;
};
