#include "push_notification_sender/PushNotificationSender.h"

#include "common/CommitQueue.h"
#include "engine/DatabaseFailure.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "model/messages/TextMessage.h"
#include "push_notification_sender/impl/PushChannel.h"
#include "push_notification_sender/impl/RingingCalls.h"

namespace {

// One message on its way to many phones. Its text is converted once, and again only after an edit. It may be
// long, so it does not wait with the pushes.
class PushedTextMessage
{
public:
    PushedTextMessage(const Engine* engine, qint64 textMessageId)
        : m_engine(engine),
          m_textMessageId(textMessageId)
    {
    }

    std::optional<Push> pushTo(const TextMessagePushDevice& device)
    {
        const TextMessage message =
            m_engine->textMessageEngine()->findTextMessageByTextMessageId(m_textMessageId);
        if (message.isNull())
            return {};
        if (!m_payload || m_lastEditedUtcMillis != message.m_properties.m_lastEditedUtcMillis) {
            m_payload = PushPayload::textMessage(m_engine, message);
            m_lastEditedUtcMillis = message.m_properties.m_lastEditedUtcMillis;
        }
        return Push{*m_payload, device(message)};
    }

private:
    const Engine* const m_engine;
    const qint64 m_textMessageId;
    std::optional<PushPayload> m_payload;
    qint64 m_lastEditedUtcMillis = 0;
};

} // namespace

PushNotificationSender::PushNotificationSender(const PushConfig& config, Engine* engine, QObject* parent)
    : QObject(parent),
      m_config(config),
      m_engine(engine),
      m_ringingCalls(std::make_unique<RingingCalls>()),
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
                                                             const TextMessagePushDevice& device)
{
    if (!enabledChannelOf(device(textMessage)))
        return;
    m_engine->commitQueue()->afterCommit(
        this, [this, textMessageId = textMessage.m_textMessageId, device] { delay(textMessageId, device); });
}

void PushNotificationSender::sendNudgePushNotification(qint64 senderUserId, qint64 roomId,
                                                       const PushDevice& device)
{
    sendToMember(
        roomId, [=, this] { return PushPayload::nudge(m_engine, senderUserId, roomId); }, device);
}

void PushNotificationSender::sendVoIpPushNotification(qint64 roomId, qint64 callerUserId,
                                                      const PushDevice& device)
{
    const auto isCalling = m_ringingCalls->start(roomId, callerUserId, callerUserId);
    const auto isCalled = m_ringingCalls->start(roomId, callerUserId, device().m_recipientUserId);
    sendToMember(
        roomId, [=, this] { return PushPayload::voIp(m_engine, callerUserId, roomId); },
        [=] { return *isCalling && *isCalled ? device() : PushDeliveryContext(); });
}

void PushNotificationSender::sendTestPushNotification(const PushDevice& device)
{
    send([payload = PushPayload::test(), device] { return Push{payload, device()}; });
}

void PushNotificationSender::stopRinging(qint64 roomId, qint64 callerUserId, qint64 userId)
{
    m_ringingCalls->stop(roomId, callerUserId, userId);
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

// The pushes of one message come in a row and wait together, so that it is loaded and converted once.
void PushNotificationSender::delay(qint64 textMessageId, const TextMessagePushDevice& device)
{
    if (m_delayedPushCount >= m_config.m_maxWaitingPushes) {
        if (m_overflowWarning.isDue())
            qWarning() << m_delayedPushCount << "push notifications are delayed; more are dropped.";
        return;
    }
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

    const auto message = std::make_shared<PushedTextMessage>(m_engine, delayed.m_textMessageId);
    for (const TextMessagePushDevice& device : delayed.m_devices)
        send([message, device] { return message->pushTo(device); });
}

void PushNotificationSender::sendToMember(qint64 roomId, const MakePayload& makePayload,
                                          const PushDevice& device)
{
    send([=, this]() -> std::optional<Push> {
        const PushDeliveryContext context = device();
        if (!m_engine->roomEngine()->isUserInRoom(context.m_recipientUserId, roomId))
            return {};
        return Push{makePayload(), context};
    });
}

void PushNotificationSender::send(const MakePush& makePush)
{
    const std::optional<Push> push = makePush();
    PushChannel* channel = push ? enabledChannelOf(push->m_context) : nullptr;
    if (!channel)
        return;

    const auto makeAgain = [this, channel, makePush] {
        std::optional<Push> wanted;
        catchDatabaseFailure(m_engine, [&] {
            const std::optional<Push> push = makePush();
            if (push && enabledChannelOf(push->m_context) == channel)
                wanted = push;
        });
        return wanted;
    };
    m_engine->commitQueue()->afterCommit(this,
                                         [=, isCall = push->isCall()] { channel->send(makeAgain, isCall); });
}
