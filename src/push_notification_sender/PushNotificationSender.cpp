#include "push_notification_sender/PushNotificationSender.h"

#include "common/CommitQueue.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "push_notification_sender/impl/PushChannel.h"

namespace {

constexpr int OverflowWarningIntervalMs = 60'000;

} // namespace

PushNotificationSender::PushNotificationSender(const PushConfig& config, Engine* engine, QObject* parent)
    : QObject(parent),
      m_config(config),
      m_engine(engine),
      m_tokenManager(std::make_unique<PushTokenManager>(config, engine)),
      m_fcm(std::make_unique<PushChannel>(PushService::fcm(), config, m_tokenManager.get())),
      m_apns(std::make_unique<PushChannel>(PushService::apns(), config, m_tokenManager.get())),
      m_apnsSandbox(std::make_unique<PushChannel>(PushService::apns(), config, m_tokenManager.get()))
{
    m_delayTimer.setSingleShot(true);
    m_delayTimer.setTimerType(Qt::PreciseTimer);
    connect(&m_delayTimer, &QTimer::timeout, this, &PushNotificationSender::sendFirstDelayedMessage);
}

PushNotificationSender::~PushNotificationSender() = default;

void PushNotificationSender::sendTextMessagePushNotification(const TextMessage& textMessage,
                                                             const PushDevice& device)
{
    if (!enabledChannelOf(device()))
        return;
    m_engine->commitQueue()->afterCommit(
        this, [this, textMessageId = textMessage.m_textMessageId, device] { delay(textMessageId, device); });
}

void PushNotificationSender::sendNudgePushNotification(qint64 senderUserId, qint64 roomId,
                                                       const PushDeliveryContext& context)
{
    send(PushPayload::nudge(m_engine, senderUserId, roomId), [context] { return context; });
}

void PushNotificationSender::sendVoIpPushNotification(qint64 roomId, qint64 callerUserId,
                                                      const PushDeliveryContext& context)
{
    send(PushPayload::voIp(m_engine, callerUserId, roomId), [context] { return context; });
}

void PushNotificationSender::sendTestPushNotification(const PushDeliveryContext& context)
{
    send(PushPayload::test(), [context] { return context; });
}

PushChannel* PushNotificationSender::enabledChannelOf(const PushDeliveryContext& context) const
{
    const ServerPushNotificationOptions options =
        m_engine->serverPropertyEngine()->serverPushNotificationOptions();
    if (context.m_clientType == ClientType::Android && options.m_isPushNotificationsEnabledForAndroid)
        return m_fcm.get();
    if (context.m_clientType == ClientType::iOS && options.m_isPushNotificationsEnabledForIOS)
        return context.m_isUseProductionAPNs ? m_apns.get() : m_apnsSandbox.get();
    return nullptr;
}

bool PushNotificationSender::checkHasRoom()
{
    if (m_delayedPushCount + m_fcm->waitingCount() + m_apns->waitingCount() + m_apnsSandbox->waitingCount()
        < m_config.m_maxWaitingPushes)
        return true;
    if (m_nextOverflowWarning.hasExpired()) {
        qWarning() << m_config.m_maxWaitingPushes << "push notifications are waiting; more are dropped.";
        m_nextOverflowWarning.setRemainingTime(OverflowWarningIntervalMs);
    }
    return false;
}

// The pushes of one message come in a row and wait together, so that it is loaded and converted once.
void PushNotificationSender::delay(qint64 textMessageId, const PushDevice& device)
{
    if (!checkHasRoom())
        return;
    if (m_delayedMessages.empty() || m_delayedMessages.back().m_textMessageId != textMessageId) {
        m_delayedMessages.push_back(
            {textMessageId, QDeadlineTimer(m_config.m_textMessageDelayMs, Qt::PreciseTimer), {}});
    }
    m_delayedMessages.back().m_devices.append(device);
    ++m_delayedPushCount;
    awaitFirstDelayedMessage();
}

void PushNotificationSender::awaitFirstDelayedMessage()
{
    if (!m_delayedMessages.empty() && !m_delayTimer.isActive())
        m_delayTimer.start(int(m_delayedMessages.front().m_due.remainingTime()));
}

// One message for each pass of the event loop, however many are due.
void PushNotificationSender::sendFirstDelayedMessage()
{
    const DelayedMessage delayed = std::move(m_delayedMessages.front());
    m_delayedMessages.pop_front();
    m_delayedPushCount -= delayed.m_devices.size();
    awaitFirstDelayedMessage();

    const TextMessage message =
        m_engine->textMessageEngine()->findTextMessageByTextMessageId(delayed.m_textMessageId);
    if (message.isNull())
        return;

    const PushPayload payload = PushPayload::textMessage(m_engine, message);
    for (const PushDevice& device : delayed.m_devices) {
        const qint64 userId = device().m_recipientUserId;
        if (!message.m_properties.m_textMessageReadTimestamps.contains(userId)
            && m_engine->roomEngine()->isUserInRoom(userId, message.m_roomId))
            send(payload, device);
    }
}

void PushNotificationSender::send(const PushPayload& payload, const PushDevice& device)
{
    PushChannel* channel = enabledChannelOf(device());
    if (!channel)
        return;
    m_engine->commitQueue()->afterCommit(this, [this, channel, payload, device] {
        if (checkHasRoom())
            channel->send(payload, device);
    });
}
