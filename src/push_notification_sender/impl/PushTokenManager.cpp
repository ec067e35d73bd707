#include "push_notification_sender/impl/PushTokenManager.h"

#include "common/CommitQueue.h"
#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/settings/ServerPropertyWatcher.h"
#include "push_notification_sender/impl/TokenSources.h"

namespace {

using namespace std::chrono_literals;

constexpr auto RenewalMargin = 60s;
constexpr PushPlatform Platforms[] = {PushPlatform::Android, PushPlatform::iOS};

ServerPushNotificationOptions optionsOf(const Engine* engine)
{
    return engine->serverPropertyEngine()->serverPushNotificationOptions();
}

} // namespace

PushTokenManager::PushTokenManager(const PushConfig& config, const Engine* engine)
    : m_config(config),
      m_options(optionsOf(engine)),
      m_client(config.m_requestTimeoutMs)
{
    const auto* watcher =
        new ServerPropertyWatcher(ServerPropertyType::ServerPushNotificationOptions, engine, this);
    connect(watcher, &ServerPropertyWatcher::serverPropertyChanged, this, [this, engine] {
        engine->commitQueue()->afterCommit(
            this, [this, options = optionsOf(engine)] { onPushNotificationOptionsChanged(options); });
    });
}

void PushTokenManager::withToken(PushPlatform platform, const Receiver& receiver)
{
    Supply& supply = m_supplies[platform];
    if (!supply.m_usableUntil.hasExpired())
        return receiver(supply.m_token);
    if (!supply.m_pausedUntil.hasExpired())
        return receiver(std::nullopt);

    const Source source = sourceOf(platform);
    if (source == Source::TokenService && m_config.m_tokenServiceUrl.isEmpty()) {
        warnOnceOfMissingTokenService();
        return receiver(std::nullopt);
    }
    supply.m_waiting.append(receiver);
    if (m_runningFetches.insert(source).second)
        fetchFrom(source);
}

void PushTokenManager::forget(PushPlatform platform, const PushToken& token)
{
    Supply& supply = m_supplies[platform];
    if (supply.m_token.m_accessToken == token.m_accessToken)
        supply.m_usableUntil = {};
}

// Those who wait ask again, under the new options.
void PushTokenManager::onPushNotificationOptionsChanged(const ServerPushNotificationOptions& options)
{
    m_options = options;
    ++m_optionsVersion;
    m_runningFetches.clear();
    for (const auto& [platform, supply] : std::exchange(m_supplies, {})) {
        for (const Receiver& receiver : supply.m_waiting)
            withToken(platform, receiver);
    }
}

PushTokenManager::Source PushTokenManager::sourceOf(PushPlatform platform) const
{
    return platform == PushPlatform::Android && m_options.m_isUseCustomPushOptionsForAndroid
               ? Source::ServiceAccount
               : Source::TokenService;
}

void PushTokenManager::fetchFrom(Source source)
{
    const std::optional<HttpsRequest> request =
        source == Source::TokenService ? TokenService::request(m_config.m_tokenServiceUrl)
                                       : ServiceAccount::request(m_options.m_customPushOptionsForAndroid);
    if (!request)
        return onAnswer(source, {0, {}, "the private key of the service account is no RSA key in PEM"});

    m_client.send(*request, [=, this, optionsVersion = m_optionsVersion](const HttpsAnswer& answer) {
        if (optionsVersion == m_optionsVersion)
            onAnswer(source, answer);
    });
}

void PushTokenManager::onAnswer(Source source, const HttpsAnswer& answer)
{
    m_runningFetches.erase(source);
    for (const PushPlatform platform : Platforms) {
        if (sourceOf(platform) != source)
            continue;
        const std::optional<PushToken> token =
            source == Source::TokenService
                ? TokenService::readToken(answer.m_body, platform)
                : ServiceAccount::readToken(answer.m_body, m_options.m_customPushOptionsForAndroid);
        deliver(&m_supplies[platform], token, answer);
    }
}

// Those who have waited get the token, however short its life.
void PushTokenManager::deliver(Supply* supply, const std::optional<PushToken>& token,
                               const HttpsAnswer& answer)
{
    if (token) {
        supply->m_token = *token;
        supply->m_usableUntil.setRemainingTime(std::chrono::seconds(token->m_lifetimeInSeconds)
                                               - RenewalMargin);
    } else {
        supply->m_isInOutage = answer.m_isOutage;
        supply->m_pausedUntil.setRemainingTime(m_config.m_pauseAfterFailedTokenFetchMs);
        if (!supply->m_waiting.isEmpty() && supply->m_warning.isDue()) {
            qWarning().noquote() << "Push notifications" << (answer.m_isOutage ? "wait," : "are dropped,")
                                 << "as no access token was obtained:"
                                 << (answer.m_failure.isEmpty() ? "the answer holds no usable token"
                                                                : answer.m_failure);
        }
    }
    for (const Receiver& receiver : std::exchange(supply->m_waiting, {}))
        receiver(token);
}

void PushTokenManager::warnOnceOfMissingTokenService()
{
    if (!std::exchange(m_hasWarnedOfMissingTokenService, true)) {
        qWarning() << "Push notifications are dropped, as no push-token service is named in"
                   << PushConfig::TokenServiceUrlVariable;
    }
}
