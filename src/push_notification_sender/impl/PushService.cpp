#include "push_notification_sender/impl/PushService.h"

#include "network/AesCrypt.h"

#include <QJsonDocument>

namespace {

constexpr qsizetype MaxBodySize = 4096;
constexpr qsizetype MaxApnsDeviceTokenLength = 200;

QByteArray compact(const QJsonObject& json)
{
    return QJsonDocument(json).toJson(QJsonDocument::Compact);
}

// The one member in which the payload travels. Empty if it cannot be encrypted.
QJsonObject payloadMemberOf(const Push& push)
{
    const PushDeliveryContext& context = push.m_context;
    const QByteArray text = compact(push.m_payload.toJson(context.m_serverId, context.m_recipientUserId));
    if (context.m_encryptionKey.isEmpty())
        return {{"payload", QString::fromUtf8(text)}};

    const QByteArray encrypted = AesCrypt().encrypt(text, context.m_encryptionKey);
    if (encrypted.isEmpty())
        return {};
    return {{"encryptedPayload", QString::fromLatin1(encrypted.toBase64())}};
}

bool canFcmAddress(const Push& push)
{
    const qsizetype length = push.m_context.m_clientDeviceToken.size();
    return length > 0 && length < MaxBodySize;
}

QNetworkRequest fcmHead(const Push&, const PushToken& token, const PushConfig& config)
{
    const QString project = QString::fromLatin1(token.m_audience.toPercentEncoding());
    return QNetworkRequest(QUrl(config.m_fcmUrl + "/v1/projects/" + project + "/messages:send"));
}

QJsonObject fcmBody(const Push& push, const QJsonObject& payloadMember)
{
    QJsonObject android{{"priority", "high"}};
    if (push.isCall())
        android["ttl"] = "0s"; // now or never
    const QJsonObject message{
        {"token", push.m_context.m_clientDeviceToken}, {"android", android}, {"data", payloadMember}};
    return {{"message", message}};
}

const QString& apnsDeviceToken(const Push& push)
{
    return push.isCall() ? push.m_context.m_voIpDeviceToken : push.m_context.m_clientDeviceToken;
}

// The token comes from a client and goes into a path.
bool canApnsAddress(const Push& push)
{
    const auto isHexDigit = [](QChar unit) { return unit.unicode() < 0x80 && std::isxdigit(unit.unicode()); };
    const QString& token = apnsDeviceToken(push);
    return !token.isEmpty() && token.size() <= MaxApnsDeviceTokenLength
           && std::ranges::all_of(token, isHexDigit);
}

QNetworkRequest apnsHead(const Push& push, const PushToken& token, const PushConfig& config)
{
    const QString& url = push.m_context.m_isUseProductionAPNs ? config.m_apnsUrl : config.m_apnsSandboxUrl;
    QNetworkRequest head(QUrl(url + "/3/device/" + apnsDeviceToken(push)));
    head.setRawHeader("apns-topic", push.isCall() ? token.m_audience + ".voip" : token.m_audience);
    head.setRawHeader("apns-push-type", push.isCall() ? "voip" : "alert");
    head.setRawHeader("apns-priority", "10");
    if (push.isCall())
        head.setRawHeader("apns-expiration", "0"); // now or never
    return head;
}

// The alert is what the phone shows unless the client program replaces it, and is never encrypted.
QJsonObject apnsBody(const Push& push, const QJsonObject& payloadMember)
{
    const QJsonObject alert =
        push.m_context.m_encryptionKey.isEmpty()
            ? QJsonObject{{"title", push.m_payload.title()}, {"body", push.m_payload.body()}}
            : QJsonObject{{"title", "Tarnel"}, {"body", "New notification"}};
    QJsonObject body = payloadMember;
    body["aps"] = push.isCall() ? QJsonObject()
                                : QJsonObject{{"alert", alert}, {"sound", "default"}, {"mutable-content", 1}};
    return body;
}

} // namespace

const PushService& PushService::fcm()
{
    static constexpr PushService service{"FCM", PushPlatform::Android, 401, canFcmAddress, fcmHead, fcmBody};
    return service;
}

const PushService& PushService::apns()
{
    static constexpr PushService service{"APNs", PushPlatform::iOS, 403, canApnsAddress, apnsHead, apnsBody};
    return service;
}

std::optional<HttpsRequest> PushService::request(Push push, const PushToken& token,
                                                 const PushConfig& config) const
{
    HttpsRequest request{m_head(push, token, config), {}};
    request.m_head.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
    request.m_head.setRawHeader("authorization", "Bearer " + token.m_accessToken);

    do {
        // Texts that cannot fit are not worth encoding, and a name may be very long.
        if (push.m_payload.title().size() + push.m_payload.body().size() > MaxBodySize)
            continue;
        const QJsonObject payloadMember = payloadMemberOf(push);
        if (payloadMember.isEmpty())
            return {};
        request.m_body = compact(m_body(push, payloadMember));
        if (request.m_body.size() <= MaxBodySize)
            return request;
    } while (push.m_payload.shorten());
    return {};
}
