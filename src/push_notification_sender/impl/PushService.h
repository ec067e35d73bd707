// FCM and APNs: what a request to each looks like.
#pragma once

#include "push_notification_sender/PushConfig.h"
#include "push_notification_sender/PushDeliveryContext.h"
#include "push_notification_sender/PushPayload.h"
#include "push_notification_sender/impl/HttpsClient.h"
#include "push_notification_sender/impl/PushToken.h"

#include <optional>

struct Push
{
    PushPayload m_payload;
    PushDeliveryContext m_context;

    bool isCall() const { return m_payload.isCall(); }
};

struct PushService
{
    static const PushService& fcm();
    static const PushService& apns();

    // With title and body shortened until it fits. None if it never does, or the payload cannot be encrypted.
    std::optional<HttpsRequest> request(Push push, const PushToken& token, const PushConfig& config) const;

    const char* m_name;
    PushPlatform m_platform;
    int m_refusedTokenStatus;
    bool (*m_canAddress)(const Push& push);
    QNetworkRequest (*m_head)(const Push& push, const PushToken& token, const PushConfig& config);
    QJsonObject (*m_body)(const Push& push, const QJsonObject& payloadMember);
};
