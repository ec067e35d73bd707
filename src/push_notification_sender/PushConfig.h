// The addresses that pushes go to, and the limits on them. All but the token service are the same on every
// real server; tests change them.
#pragma once

#include <QString>

struct PushConfig
{
    // The environment variable in which the operator gives the address of the token service.
    static constexpr char TokenServiceUrlVariable[] = "TARNEL_PUSH_TOKEN_URL";

    QString m_fcmUrl = "https://fcm.googleapis.com";
    QString m_apnsUrl = "https://api.push.apple.com";
    QString m_apnsSandboxUrl = "https://api.sandbox.push.apple.com";
    QString m_tokenServiceUrl;

    int m_textMessageDelayMs = 5000; // time to read the message on another device
    int m_requestTimeoutMs = 10'000;
    int m_patienceMs = 1000;       // with a connection that owes an answer; then pushes take another one
    int m_maxCallDelayMs = 30'000; // nobody is on the line any more
    int m_maxDelayMs = 600'000;
    int m_pauseInOutageMs = 1000; // between attempts to reach a service
    int m_pauseAfterFailedTokenFetchMs = 2000;
    qsizetype m_maxWaitingPushes = 100'000; // for each service, and as many calls: 20 MB each
};
