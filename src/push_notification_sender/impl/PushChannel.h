// The pushes on their way to one service. Only so many are under way at a time, which keeps a large room from
// holding up the main thread, and a slow service from holding up the other one.
#pragma once

#include "common/LogBudget.h"
#include "push_notification_sender/impl/PushService.h"
#include "push_notification_sender/impl/PushTokenManager.h"

#include <QTimer>

#include <deque>

class PushChannel
{
public:
    PushChannel(const PushService& service, const PushConfig& config, PushTokenManager* tokenManager);

    // A call goes before all that wait: it is of no use later.
    void send(const Push& push);

    qsizetype waitingCount() const { return qsizetype(m_waiting.size()) + m_underWayCount; }

private:
    enum class Attempt { First, WithNewToken };

    void startWaitingPushes();
    void deliver(const Push& push, Attempt attempt);
    void post(const Push& push, const PushToken& token, Attempt attempt);
    void giveUp(const Push& push, const QString& reason);
    void finishOne();

    const PushService& m_service;
    const PushConfig m_config;
    PushTokenManager* const m_tokenManager;
    HttpsClient m_client;
    LogBudget m_logBudget;

    std::deque<Push> m_waiting;
    qsizetype m_underWayCount = 0;
    QTimer m_startTimer;
};
