#include "push_notification_sender/impl/PushChannel.h"

namespace {

// As many streams as an HTTP/2 connection usually has. More would only wait in Qt, with their time running.
constexpr qsizetype MaxUnderWay = 100;

} // namespace

PushChannel::PushChannel(const PushService& service, const PushConfig& config, PushTokenManager* tokenManager)
    : m_service(service),
      m_config(config),
      m_tokenManager(tokenManager),
      m_client(config.m_requestTimeoutMs),
      m_logBudget(service.m_name)
{
    m_startTimer.setSingleShot(true);
    m_startTimer.callOnTimeout([this] { startWaitingPushes(); });
}

void PushChannel::send(const Push& push)
{
    if (!m_service.m_canAddress(push))
        return;
    if (push.isCall())
        m_waiting.push_front(push);
    else
        m_waiting.push_back(push);
    m_startTimer.start();
}

void PushChannel::startWaitingPushes()
{
    for (qsizetype room = MaxUnderWay - m_underWayCount; room > 0 && !m_waiting.empty(); --room) {
        const Push push = std::move(m_waiting.front());
        m_waiting.pop_front();
        ++m_underWayCount;
        deliver(push, Attempt::First);
    }
}

void PushChannel::deliver(const Push& push, Attempt attempt)
{
    m_tokenManager->withToken(m_service.m_platform, [=, this](const std::optional<PushToken>& token) {
        if (token)
            post(push, *token, attempt);
        else
            finishOne();
    });
}

void PushChannel::post(const Push& push, const PushToken& token, Attempt attempt)
{
    const LogBudget::Scope scope(&m_logBudget);
    const std::optional<HttpsRequest> request = m_service.request(push, token, m_config);
    if (!request)
        return giveUp(push, "it is too long, or the key of the device is unusable");

    m_client.send(*request, [=, this](const HttpsAnswer& answer) {
        if (answer.m_status == m_service.m_refusedTokenStatus && attempt == Attempt::First) {
            m_tokenManager->forget(m_service.m_platform, token);
            deliver(push, Attempt::WithNewToken);
        } else if (!answer.m_failure.isEmpty()) {
            giveUp(push, answer.m_failure);
        } else {
            finishOne();
        }
    });
}

void PushChannel::giveUp(const Push& push, const QString& reason)
{
    const LogBudget::Scope scope(&m_logBudget);
    qWarning().noquote() << "A push notification to user" << push.m_context.m_recipientUserId << "through"
                         << m_service.m_name << "failed:" << reason;
    finishOne();
}

void PushChannel::finishOne()
{
    --m_underWayCount;
    if (!m_waiting.empty())
        m_startTimer.start();
}
