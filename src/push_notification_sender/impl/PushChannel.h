// The pushes on their way to one host of a service. Only so many are under way at a time, which keeps a large
// room from holding up the main thread, and a slow host from holding up the others.
#pragma once

#include "common/LogBudget.h"
#include "push_notification_sender/RareWarning.h"
#include "push_notification_sender/impl/Http2Client.h"
#include "push_notification_sender/impl/PushService.h"
#include "push_notification_sender/impl/PushTokenManager.h"

#include <QDeadlineTimer>
#include <QTimer>

#include <deque>

class PushChannel
{
public:
    // What a push says and where it goes, asked when it leaves, and again if it has to be repeated. None if
    // nobody wants it any more. Must not throw.
    using MakePush = std::function<std::optional<Push>()>;

    PushChannel(const PushService& service, const PushConfig& config, PushTokenManager* tokenManager);

    // A call goes before all that wait: it is of no use later.
    void send(const MakePush& makePush, bool isCall);

private:
    struct WaitingPush
    {
        MakePush m_makePush;
        bool m_isCall;
        QDeadlineTimer m_usefulUntil;
        bool m_isWithNewToken = false;
        int m_refusals = 0; // by a service that has not processed it
    };

    void enqueue(const WaitingPush& push);
    std::deque<WaitingPush>& firstToGo();
    void goOn();
    void startWaitingPushes();
    void awaitBetterTimes();
    void postWaitingPushes(const PushToken& token);
    void post(const WaitingPush& waiting, const PushToken& token);
    void onAnswer(WaitingPush push, qint64 userId, const PushToken& token, const HttpsAnswer& answer);
    void giveUp(qint64 userId, const QString& reason);

    const PushService& m_service;
    const PushConfig m_config;
    PushTokenManager* const m_tokenManager;
    Http2Client m_client;
    LogBudget m_logBudget;

    std::deque<WaitingPush> m_waitingCalls;
    std::deque<WaitingPush> m_waitingOthers;
    bool m_isAwaitingToken = false;
    QDeadlineTimer m_pausedUntil;
    RareWarning m_outageWarning;
    RareWarning m_overflowWarning;
    QTimer m_startTimer;
};
