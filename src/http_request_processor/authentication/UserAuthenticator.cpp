#include "http_request_processor/authentication/UserAuthenticator.h"

#include "common/ByteArrayUtil.h"
#include "common/Sha1.h"
#include "common/Utf8.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/UserEngine.h"
#include "http_request_processor/authentication/TarnelUserSessionIdCookie.h"
#include "http_server_core/HttpRequest.h"
#include "server/sessions/UserSessionPool.h"

#include <QRegularExpression>

UserAuthenticator::UserAuthenticator(const Engine* engine, const UserSessionPool* sessions)
    : m_engine(engine),
      m_sessions(sessions)
{
}

UserAuthenticationResult UserAuthenticator::authenticate(const HttpRequest& request) const
{
    const QString authorization = request.headers().headerValue(u"Authorization");
    if (!authorization.isEmpty())
        return authenticateWithHeader(authorization);

    const QByteArray userSessionId = TarnelUserSessionIdCookie::getFrom(request);
    if (userSessionId.isEmpty())
        return JsonResponse::badRequest(
            "The Authorization HTTP-header or TarnelUserSessionId cookie expected");
    return authenticateWithBearer(userSessionId);
}

UserAuthenticationResult UserAuthenticator::authenticateWithHeader(const QString& authorization) const
{
    // The atomic group keeps a long run of blanks from being tried at each of its lengths.
    static const QRegularExpression form(R"(^\s*(\w+)(?>\s+(?=[^\r\n]))([^\r\n]+)$)");
    const QRegularExpressionMatch match = form.match(authorization);
    if (!match.hasMatch())
        return JsonResponse::badRequest("Malformed the Authorization HTTP-header value");

    const QStringView scheme = match.capturedView(1);
    const QByteArray credentials = match.capturedView(2).toUtf8();
    if (scheme.compare(u"Basic", Qt::CaseInsensitive) == 0)
        return authenticateWithLoginAndPassword(QByteArray::fromBase64(credentials));
    if (scheme.compare(u"Bearer", Qt::CaseInsensitive) != 0)
        return JsonResponse::badRequest("Unsupported Authorization scheme: " + scheme.toString());

    const std::optional<QByteArray> bearer = ByteArrayUtil::fromSecretHex(credentials);
    if (!bearer)
        return JsonResponse::badRequest("The Bearer must be in hex format");
    return authenticateWithBearer(*bearer);
}

UserAuthenticationResult UserAuthenticator::authenticateWithBearer(const QByteArray& bearer) const
{
    if (UserSession* session = m_sessions->findUserSessionByUserSessionId(bearer)) {
        session->expirer()->onUserSessionAccessedByClient();
        return admitIfActive({session->userId(), session->userSessionId()});
    }

    const qint64 userId =
        m_engine->serverPropertyEngine()->webApiAccessTokens().userIdByTokenDataHash(Sha1::hash(bearer));
    if (userId == WebApiAccessTokens::NoUser)
        return JsonResponse::unauthorized("Wrong Bearer, please renew Web API Access Token");
    return admitIfActive({userId, {}});
}

UserAuthenticationResult UserAuthenticator::admitIfActive(const Requester& requester) const
{
    const User user = m_engine->userEngine()->findUserByUserId(requester.m_userId);
    if (user.isNull())
        return JsonResponse::unauthorized(EngineError::msgUserNotFoundByUserId(requester.m_userId));
    if (user.m_status != UserStatus::Active)
        return JsonResponse::unauthorized("User status must be active for user " + user.m_userName);
    return requester;
}

// The directory is not asked. An account that it has made has an empty hash, which no password gives.
UserAuthenticationResult
UserAuthenticator::authenticateWithLoginAndPassword(const QByteArray& credentials) const
{
    const qsizetype colon = credentials.indexOf(':');
    if (colon < 0)
        return JsonResponse::unauthorized("Invalid authentication parameters");

    const QString userName = QString::fromUtf8(credentials.first(colon));
    const User user = m_engine->userEngine()->findUserByUserName(userName);
    if (user.isNull())
        return JsonResponse::unauthorized("No such user \"" + userName + '"');

    const QString hash = User::passwordHash(fromUtf8Exactly(credentials.sliced(colon + 1)));
    if (!ByteArrayUtil::areSecretsEqual(hash.toUtf8(), user.m_passwordHash.toUtf8()))
        return JsonResponse::unauthorized("Invalid password");
    if (user.m_status != UserStatus::Active)
        return JsonResponse::unauthorized("User status must be active for user \"" + user.m_userName + '"');
    return Requester{user.m_userId, {}};
}
