// The pushes on their way to one host of a service. Only so many are under way at a time, which keeps a large
// room from holding up the main thread, and a slow host from holding up the others.
#pragma once

#include "common/LogBudget.h"
#include "push_notification_sender/impl/PushService.h"
#include "push_notification_sender/impl/PushTokenManager.h"

#include <QDeadlineTimer>
#include <QTimer>

#include <deque>

class PushChannel
{
public:
    PushChannel(const PushService& service, const PushConfig& config, PushTokenManager* tokenManager);

    // A call goes before all that wait: it is of no use later.
    void send(const PushPayload& payload, const PushDevice& device);

    qsizetype waitingCount() const { return qsizetype(m_waiting.size()) + m_client.underWayCount(); }

private:
    struct WaitingPush
    {
        PushPayload m_payload;
        PushDevice m_device;
        QDeadlineTimer m_usefulUntil{QDeadlineTimer::Forever};
        bool m_isWithNewToken = false;
        int m_repetitions = 0; // of a request that the service has not processed
    };

    void enqueue(const WaitingPush& push);
    void startWaitingPushes();
    void postWaitingPushes(const PushToken& token);
    void post(const WaitingPush& waiting, const PushToken& token);
    void onAnswer(WaitingPush push, qint64 userId, const PushToken& token, const HttpsAnswer& answer);
    void giveUp(qint64 userId, const QString& reason);

    const PushService& m_service;
    const PushConfig m_config;
    PushTokenManager* const m_tokenManager;
    HttpsClient m_client;
    LogBudget m_logBudget;

    std::deque<WaitingPush> m_waiting;
    bool m_isAwaitingToken = false;
    QTimer m_startTimer;
};
