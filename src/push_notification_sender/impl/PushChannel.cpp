#include "push_notification_sender/impl/PushChannel.h"

namespace {

constexpr int MaxPushesInAPass = 100;
constexpr int MaxRefusals = 10;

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
    QObject::connect(&m_client, &Http2Client::roomMade, [this] { goOn(); });
}

void PushChannel::send(const MakePush& makePush, bool isCall)
{
    enqueue({makePush, isCall, QDeadlineTimer(isCall ? m_config.m_maxCallDelayMs : m_config.m_maxDelayMs)});
}

// At the limit the oldest goes, which would soon be of no use.
void PushChannel::enqueue(const WaitingPush& push)
{
    std::deque<WaitingPush>& waiting = push.m_isCall ? m_waitingCalls : m_waitingOthers;
    if (qsizetype(waiting.size()) >= m_config.m_maxWaitingPushes) {
        waiting.pop_front();
        if (m_overflowWarning.isDue()) {
            qWarning().noquote() << m_config.m_maxWaitingPushes << "push notifications wait for"
                                 << QString(m_service.m_name) + ", and the oldest are dropped.";
        }
    }
    waiting.push_back(push);
    goOn();
}

std::deque<PushChannel::WaitingPush>& PushChannel::firstToGo()
{
    return m_waitingCalls.empty() ? m_waitingOthers : m_waitingCalls;
}

void PushChannel::goOn()
{
    m_startTimer.start(int(m_pausedUntil.remainingTime()));
}

void PushChannel::startWaitingPushes()
{
    if (firstToGo().empty() || !m_client.hasRoom() || std::exchange(m_isAwaitingToken, true))
        return;
    m_tokenManager->withToken(m_service.m_platform, [this](const std::optional<PushToken>& token) {
        m_isAwaitingToken = false;
        if (token)
            postWaitingPushes(*token);
        else if (m_tokenManager->mayHaveTokenSoon(m_service.m_platform))
            awaitBetterTimes();
        else
            m_waitingCalls = m_waitingOthers = {};
    });
}

void PushChannel::awaitBetterTimes()
{
    const auto isLate = [](const WaitingPush& push) { return push.m_usefulUntil.hasExpired(); };
    const qsizetype dropped = std::erase_if(m_waitingCalls, isLate) + std::erase_if(m_waitingOthers, isLate);
    if (dropped > 0)
        qWarning() << dropped << "push notifications through" << m_service.m_name << "have waited too long.";
    m_pausedUntil.setRemainingTime(m_config.m_pauseInOutageMs);
    goOn();
}

void PushChannel::postWaitingPushes(const PushToken& token)
{
    for (int i = 0; i < MaxPushesInAPass && !firstToGo().empty() && m_client.hasRoom(); ++i) {
        const WaitingPush push = std::move(firstToGo().front());
        firstToGo().pop_front();
        post(push, token);
    }
    goOn(); // those that were given up unsent have left room for more
}

void PushChannel::post(const WaitingPush& waiting, const PushToken& token)
{
    const std::optional<Push> push = waiting.m_makePush();
    if (!push || !m_service.m_canAddress(*push))
        return;
    const qint64 userId = push->m_context.m_recipientUserId;
    if (waiting.m_usefulUntil.hasExpired())
        return giveUp(userId, "it has waited too long");

    const LogBudget::Scope scope(&m_logBudget);
    const std::optional<HttpsRequest> request = m_service.request(*push, token, m_config);
    if (!request)
        return giveUp(userId, "it is too long, or the key of the device is unusable");
    m_client.send(*request, [=, this](const HttpsAnswer& answer) {
        onAnswer(waiting, userId, token, answer);
        goOn();
    });
}

void PushChannel::onAnswer(WaitingPush push, qint64 userId, const PushToken& token, const HttpsAnswer& answer)
{
    if (answer.m_isOutage) {
        if (m_outageWarning.isDue()) {
            qWarning().noquote() << "Push notifications wait, as" << m_service.m_name
                                 << "cannot be reached:" << answer.m_failure;
        }
        m_pausedUntil.setRemainingTime(m_config.m_pauseInOutageMs);
        enqueue(push);
    } else if (answer.m_isUnprocessed && push.m_refusals++ < MaxRefusals) {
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
