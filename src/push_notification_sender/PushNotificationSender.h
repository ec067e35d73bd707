// Sends push notifications to phones: through FCM to Android, through APNs to iOS. Who gets one is the
// caller's business. Nothing goes to other clients, to a device without a token, or to a platform that is
// switched off.
//
//     sender->sendNudgePushNotification(senderUserId, roomId, session->pushDeliveryContext());
//
// Every call returns at once. A push waits for the commit of what has been written so far; one that cannot be
// delivered is logged and given up.
#pragma once

#include "push_notification_sender/PushConfig.h"
#include "push_notification_sender/PushDeliveryContext.h"

#include <QDeadlineTimer>
#include <QTimer>

#include <deque>
#include <memory>

class Engine;
class PushChannel;
class PushPayload;
class PushTokenManager;
struct TextMessage;

class PushNotificationSender : public QObject
{
public:
    PushNotificationSender(const PushConfig& config, Engine* engine, QObject* parent = nullptr);
    ~PushNotificationSender() override;

    // Some seconds later, of the message as it is then. Not at all if it is gone by then, or the recipient
    // has read it, left the room or logged out.
    void sendTextMessagePushNotification(const TextMessage& textMessage, const PushDevice& device);

    void sendNudgePushNotification(qint64 senderUserId, qint64 roomId, const PushDeliveryContext& context);
    void sendVoIpPushNotification(qint64 roomId, qint64 callerUserId, const PushDeliveryContext& context);
    void sendTestPushNotification(const PushDeliveryContext& context);

private:
    struct DelayedMessage
    {
        qint64 m_textMessageId;
        QDeadlineTimer m_due;
        QList<PushDevice> m_devices;
    };

    PushChannel* enabledChannelOf(const PushDeliveryContext& context) const;
    bool checkHasRoom();
    void delay(qint64 textMessageId, const PushDevice& device);
    void awaitFirstDelayedMessage();
    void sendFirstDelayedMessage();
    void send(const PushPayload& payload, const PushDevice& device);

    const PushConfig m_config;
    Engine* const m_engine;
    const std::unique_ptr<PushTokenManager> m_tokenManager;
    const std::unique_ptr<PushChannel> m_fcm;
    const std::unique_ptr<PushChannel> m_apns;
    const std::unique_ptr<PushChannel> m_apnsSandbox;

    std::deque<DelayedMessage> m_delayedMessages; // in the order in which they fall due
    qsizetype m_delayedPushCount = 0;
    QTimer m_delayTimer;
    QDeadlineTimer m_nextOverflowWarning;
};
