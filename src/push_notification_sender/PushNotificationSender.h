// Sends push notifications to phones: through FCM to Android, through APNs to iOS. Who gets one is the
// caller's business. Nothing goes to other clients, to a device without a token, or to a platform that is
// switched off.
//
//     sender->sendNudgePushNotification(senderUserId, roomId, session->pushDevice());
//
// Every call returns at once. A push waits for the commit of what has been written so far, and then for its
// turn. That can take minutes when a service is slow, so the device is asked again when the push really
// leaves. One that cannot be delivered is logged and given up.
#pragma once

#include "push_notification_sender/PushConfig.h"
#include "push_notification_sender/PushDeliveryContext.h"
#include "push_notification_sender/RareWarning.h"

#include <QDeadlineTimer>
#include <QTimer>

#include <deque>
#include <memory>
#include <optional>

class Engine;
class PushChannel;
class PushPayload;
class PushTokenManager;
class RingingCalls;
struct Push;
struct TextMessage;

class PushNotificationSender : public QObject
{
public:
    PushNotificationSender(const PushConfig& config, Engine* engine, QObject* parent = nullptr);
    ~PushNotificationSender() override;

    // Some seconds later, with the text of then. Not at all if the message is gone by then, or the device
    // does not want it any more.
    void sendTextMessagePushNotification(const TextMessage& textMessage, const TextMessagePushDevice& device);

    // Not if the recipient has left the room meanwhile.
    void sendNudgePushNotification(qint64 senderUserId, qint64 roomId, const PushDevice& device);
    void sendVoIpPushNotification(qint64 roomId, qint64 callerUserId, const PushDevice& device);
    void sendTestPushNotification(const PushDevice& device);

    // The caller has hung up, or this callee has answered or declined: no phone is to start ringing now.
    void stopRinging(qint64 roomId, qint64 callerUserId, qint64 userId);

private:
    // What a push says and where it goes, as of now. None if nobody wants it.
    using MakePush = std::function<std::optional<Push>()>;
    using MakePayload = std::function<PushPayload()>;

    struct DelayedMessage
    {
        qint64 m_textMessageId;
        QDeadlineTimer m_due;
        QList<TextMessagePushDevice> m_devices;
    };

    PushChannel* enabledChannelOf(const PushDeliveryContext& context) const;
    void delay(qint64 textMessageId, const TextMessagePushDevice& device);
    void awaitFirstDelayedMessage();
    void sendFirstDelayedMessage();
    void sendToMember(qint64 roomId, const MakePayload& makePayload, const PushDevice& device);
    void send(const MakePush& makePush);

    const PushConfig m_config;
    Engine* const m_engine;
    const std::unique_ptr<RingingCalls> m_ringingCalls;
    const std::unique_ptr<PushTokenManager> m_tokenManager;
    const std::unique_ptr<PushChannel> m_fcm;
    const std::unique_ptr<PushChannel> m_apns;
    const std::unique_ptr<PushChannel> m_apnsSandbox;

    std::deque<DelayedMessage> m_delayedMessages; // in the order in which they fall due
    qsizetype m_delayedPushCount = 0;
    QTimer m_delayTimer;
    RareWarning m_overflowWarning;
};
