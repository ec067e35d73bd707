#include "push_notification_sender/impl/TokenSources.h"

#include "model/settings/ServerPushNotificationOptions.h"

#include <QDateTime>
#include <QJsonDocument>
#include <QJsonObject>
#include <QScopeGuard>

#include <openssl/err.h>
#include <openssl/pem.h>

namespace {

constexpr int ClaimLifetimeInSeconds = 3600;
constexpr char MessagingScope[] = "https://www.googleapis.com/auth/firebase.messaging";

bool isFitForAHeader(const QByteArray& text)
{
    return !text.isEmpty() && std::ranges::all_of(text, [](uchar byte) { return byte > ' ' && byte < 0x7f; });
}

std::optional<PushToken> tokenOf(const QJsonValue& accessToken, const QString& audience,
                                 const QJsonValue& lifetimeInSeconds)
{
    const PushToken token{accessToken.toString().toUtf8(), audience.toUtf8(), lifetimeInSeconds.toInt()};
    if (!isFitForAHeader(token.m_accessToken) || token.m_audience.isEmpty())
        return {};
    return token;
}

QByteArray toBase64Url(const QByteArray& bytes)
{
    return bytes.toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals);
}

QByteArray toBase64Url(const QJsonObject& json)
{
    return toBase64Url(QJsonDocument(json).toJson(QJsonDocument::Compact));
}

template<class T, class Result>
auto owned(T* object, Result (*free)(T*))
{
    return std::unique_ptr<T, Result (*)(T*)>(object, free);
}

// Empty if the key is unusable.
QByteArray signRs256(const QByteArray& text, const QByteArray& keyPem)
{
    const auto forgetErrors = qScopeGuard(ERR_clear_error);
    const auto noPassPhrase = [](char*, int, int, void*) { return -1; }; // or OpenSSL would ask the terminal
    const auto bio = owned(BIO_new_mem_buf(keyPem.constData(), int(keyPem.size())), BIO_free);
    const auto key = owned(PEM_read_bio_PrivateKey(bio.get(), nullptr, noPassPhrase, nullptr), EVP_PKEY_free);
    if (!key || !EVP_PKEY_is_a(key.get(), "RSA"))
        return {};

    const auto context = owned(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    QByteArray signature(EVP_PKEY_get_size(key.get()), Qt::Uninitialized);
    size_t size = signature.size();
    if (!context || EVP_DigestSignInit(context.get(), nullptr, EVP_sha256(), nullptr, key.get()) != 1
        || EVP_DigestSign(context.get(), reinterpret_cast<uchar*>(signature.data()), &size,
                          reinterpret_cast<const uchar*>(text.constData()), text.size())
               != 1)
        return {};
    return signature.first(qsizetype(size));
}

} // namespace

HttpsRequest TokenService::request(const QString& url)
{
    return {QNetworkRequest(QUrl(url)), {}};
}

std::optional<PushToken> TokenService::readToken(const QByteArray& answer, PushPlatform platform)
{
    const bool isAndroid = platform == PushPlatform::Android;
    const QJsonValue json = QJsonDocument::fromJson(answer).object().value(isAndroid ? u"fcm" : u"apns");
    const auto token = tokenOf(json[u"accessToken"], json[isAndroid ? u"projectId" : u"topic"].toString(),
                               json[u"expiresIn"]);
    return token && (isAndroid || isFitForAHeader(token->m_audience)) ? token : std::nullopt;
}

std::optional<HttpsRequest> ServiceAccount::request(const CustomPushOptionsForAndroid& account)
{
    const qint64 now = QDateTime::currentSecsSinceEpoch();
    const QJsonObject header{{"alg", "RS256"}, {"typ", "JWT"}, {"kid", account.m_privateKeyId}};
    const QJsonObject claims{{"iss", account.m_clientEmail},
                             {"scope", MessagingScope},
                             {"aud", account.m_tokenUri},
                             {"iat", now},
                             {"exp", now + ClaimLifetimeInSeconds}};
    const QByteArray signedText = toBase64Url(header) + '.' + toBase64Url(claims);
    const QByteArray signature = signRs256(signedText, account.m_privateKey.toUtf8());
    if (signature.isEmpty())
        return {};

    QNetworkRequest head(QUrl(account.m_tokenUri));
    head.setHeader(QNetworkRequest::ContentTypeHeader, "application/x-www-form-urlencoded");
    return HttpsRequest{head, "grant_type=urn:ietf:params:oauth:grant-type:jwt-bearer&assertion=" + signedText
                                  + '.' + toBase64Url(signature)};
}

std::optional<PushToken> ServiceAccount::readToken(const QByteArray& answer,
                                                   const CustomPushOptionsForAndroid& account)
{
    const QJsonObject json = QJsonDocument::fromJson(answer).object();
    return tokenOf(json[u"access_token"], account.m_projectId, json[u"expires_in"]);
}
