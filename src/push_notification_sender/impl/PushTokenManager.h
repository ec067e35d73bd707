// Keeps a token for each platform. It is fetched when a push needs it, used until shortly before its end, and
// forgotten when the push options change. After a failed fetch the source is left alone for a while.
#pragma once

#include "model/settings/ServerPushNotificationOptions.h"
#include "push_notification_sender/PushConfig.h"
#include "push_notification_sender/RareWarning.h"
#include "push_notification_sender/impl/HttpsClient.h"
#include "push_notification_sender/impl/PushToken.h"

#include <QDeadlineTimer>

#include <map>
#include <optional>
#include <set>

class Engine;

class PushTokenManager : public QObject
{
public:
    using Receiver = std::function<void(const std::optional<PushToken>&)>;

    PushTokenManager(const PushConfig& config, const Engine* engine);

    // Calls the receiver once, now or later. If there is no token to be had, the reason has been logged.
    void withToken(PushPlatform platform, const Receiver& receiver);

    // After a call without a token: whether its source is only out of order, so that it is worth asking
    // again.
    bool mayHaveTokenSoon(PushPlatform platform) { return m_supplies[platform].m_isInOutage; }

    // For a token that the service has refused. A newer one stays.
    void forget(PushPlatform platform, const PushToken& token);

private:
    enum class Source { TokenService, ServiceAccount };

    struct Supply
    {
        PushToken m_token;
        QDeadlineTimer m_usableUntil;
        QDeadlineTimer m_pausedUntil;
        bool m_isInOutage = false;
        RareWarning m_warning;
        QList<Receiver> m_waiting;
    };

    void onPushNotificationOptionsChanged(const ServerPushNotificationOptions& options);
    Source sourceOf(PushPlatform platform) const;
    void fetchFrom(Source source);
    void onAnswer(Source source, const HttpsAnswer& answer);
    void deliver(Supply* supply, const std::optional<PushToken>& token, const HttpsAnswer& answer);
    void warnOnceOfMissingTokenService();

    const PushConfig m_config;
    ServerPushNotificationOptions m_options; // as committed
    HttpsClient m_client;
    std::map<PushPlatform, Supply> m_supplies;
    std::set<Source> m_runningFetches;
    int m_optionsVersion = 0;
    bool m_hasWarnedOfMissingTokenService = false;
};
