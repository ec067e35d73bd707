// The two sources of tokens: how each is asked, and how its answer is read. An answer without a usable token
// gives none.
#pragma once

#include "push_notification_sender/impl/HttpsClient.h"
#include "push_notification_sender/impl/PushToken.h"

#include <optional>

struct CustomPushOptionsForAndroid;

// The push-token service, which has tokens for both platforms.
namespace TokenService {

HttpsRequest request(const QString& url);
std::optional<PushToken> readToken(const QByteArray& answer, PushPlatform platform);

} // namespace TokenService

// The operator's own account with FCM, which gives a token for a signed claim (RFC 7523).
namespace ServiceAccount {

// None if the account's key is no RSA key in PEM.
std::optional<HttpsRequest> request(const CustomPushOptionsForAndroid& account);
std::optional<PushToken> readToken(const QByteArray& answer, const CustomPushOptionsForAndroid& account);

} // namespace ServiceAccount
