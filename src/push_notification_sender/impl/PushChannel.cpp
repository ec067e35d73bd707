#include "push_notification_sender/impl/PushChannel.h"

namespace {

constexpr int MaxPushesInAPass = 100;

} // namespace

PushChannel::PushChannel(const PushService& service, const PushConfig& config, PushTokenManager* tokenManager)
    : m_service(service),
      m_config(config),
      m_tokenManager(tokenManager),
      m_client(config.m_requestTimeoutMs, config.m_patienceMs),
      m_logBudget(service.m_name)
{
    m_startTimer.setSingleShot(true);
    m_startTimer.callOnTimeout([this] { startWaitingPushes(); });
    QObject::connect(&m_client, &HttpsClient::roomMade, [this] { startWaitingPushes(); });
}

void PushChannel::send(const PushPayload& payload, const PushDevice& device)
{
    WaitingPush push{payload, device};
    if (push.m_payload.isCall())
        push.m_usefulUntil.setRemainingTime(m_config.m_maxCallDelayMs);
    enqueue(push);
}

void PushChannel::enqueue(const WaitingPush& push)
{
    if (push.m_payload.isCall())
        m_waiting.push_front(push);
    else
        m_waiting.push_back(push);
    m_startTimer.start();
}

void PushChannel::startWaitingPushes()
{
    if (m_waiting.empty() || !m_client.hasRoom() || std::exchange(m_isAwaitingToken, true))
        return;
    m_tokenManager->withToken(m_service.m_platform, [this](const std::optional<PushToken>& token) {
        m_isAwaitingToken = false;
        if (token)
            postWaitingPushes(*token);
        else
            m_waiting.clear();
    });
}

void PushChannel::postWaitingPushes(const PushToken& token)
{
    for (int i = 0; i < MaxPushesInAPass && !m_waiting.empty() && m_client.hasRoom(); ++i) {
        const WaitingPush push = std::move(m_waiting.front());
        m_waiting.pop_front();
        post(push, token);
    }
    m_startTimer.start(); // those that were given up unsent have left room for more
}

void PushChannel::post(const WaitingPush& waiting, const PushToken& token)
{
    const Push push{waiting.m_payload, waiting.m_device()};
    const qint64 userId = push.m_context.m_recipientUserId;
    if (!m_service.m_canAddress(push))
        return;
    if (waiting.m_usefulUntil.hasExpired())
        return giveUp(userId, "the call has waited too long");

    const LogBudget::Scope scope(&m_logBudget);
    const std::optional<HttpsRequest> request = m_service.request(push, token, m_config);
    if (!request)
        return giveUp(userId, "it is too long, or the key of the device is unusable");
    m_client.send(*request, [=, this](const HttpsAnswer& answer) {
        onAnswer(waiting, userId, token, answer);
        m_startTimer.start();
    });
}

void PushChannel::onAnswer(WaitingPush push, qint64 userId, const PushToken& token, const HttpsAnswer& answer)
{
    if (answer.m_isUnprocessed && push.m_repetitions++ < HttpsClient::MaxRepetitions) {
        enqueue(push);
    } else if (answer.m_status == m_service.m_refusedTokenStatus
               && !std::exchange(push.m_isWithNewToken, true)) {
        m_tokenManager->forget(m_service.m_platform, token);
        enqueue(push);
    } else if (!answer.m_failure.isEmpty()) {
        giveUp(userId, answer.m_failure);
    }
}

void PushChannel::giveUp(qint64 userId, const QString& reason)
{
    const LogBudget::Scope scope(&m_logBudget);
    qWarning().noquote() << "A push notification to user" << userId << "through" << m_service.m_name
                         << "failed:" << reason;
}
