#include "http_request_processor/authentication/UserAuthenticator.h"

#include "common/ByteArrayUtil.h"
#include "common/Sha1.h"
#include "common/Utf8.h"
#include "engine/DatabaseFailure.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/UserEngine.h"
#include "http_request_processor/authentication/DirectoryPasswords.h"
#include "http_request_processor/authentication/TarnelUserSessionIdCookie.h"
#include "http_server_core/HttpRequestContext.h"
#include "network_message_processor/NetworkMessageProcessor.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSessionPool.h"

#include <QPointer>
#include <QRegularExpression>

namespace {

JsonResponse noSuchUser(const QString& userName)
{
    return JsonResponse::unauthorized("No such user \"" + userName + '"');
}

UserAuthenticationResult admitWithPassword(const User& user)
{
    if (user.m_status != UserStatus::Active)
        return JsonResponse::unauthorized("User status must be active for user \"" + user.m_userName + '"');
    return Requester{user.m_userId, {}};
}

} // namespace

UserAuthenticator::UserAuthenticator(const NetworkMessageProcessor* processor,
                                     const UserSessionPool* sessions)
    : m_engine(processor->server()->engine()),
      m_sessions(sessions),
      m_directoryPasswords(std::make_unique<DirectoryPasswords>(processor->server()))
{
}

UserAuthenticator::~UserAuthenticator() = default;

void UserAuthenticator::authenticate(HttpRequestContext* context, const Receiver& receiver) const
{
    const HttpRequest& request = *context->request();
    const QString authorization = request.headers().headerValue(u"Authorization");
    if (!authorization.isEmpty())
        return authenticateWithHeader(authorization, context, receiver);

    const QByteArray userSessionId = TarnelUserSessionIdCookie::getFrom(request);
    if (userSessionId.isEmpty())
        return receiver(
            JsonResponse::badRequest("The Authorization HTTP-header or TarnelUserSessionId cookie expected"));
    receiver(authenticateWithBearer(userSessionId));
}

void UserAuthenticator::authenticateWithHeader(const QString& authorization, HttpRequestContext* context,
                                               const Receiver& receiver) const
{
    // The atomic group keeps a long run of blanks from being tried at each of its lengths.
    static const QRegularExpression form(R"(^\s*(\w+)(?>\s+(?=[^\r\n]))([^\r\n]+)$)");
    const QRegularExpressionMatch match = form.match(authorization);
    if (!match.hasMatch())
        return receiver(JsonResponse::badRequest("Malformed the Authorization HTTP-header value"));

    const QStringView scheme = match.capturedView(1);
    const QByteArray credentials = match.capturedView(2).toUtf8();
    if (scheme.compare(u"Basic", Qt::CaseInsensitive) == 0)
        return authenticateWithLoginAndPassword(QByteArray::fromBase64(credentials), context, receiver);
    if (scheme.compare(u"Bearer", Qt::CaseInsensitive) != 0)
        return receiver(JsonResponse::badRequest("Unsupported Authorization scheme: " + scheme.toString()));

    const std::optional<QByteArray> bearer = ByteArrayUtil::fromSecretHex(credentials);
    if (!bearer)
        return receiver(JsonResponse::badRequest("The Bearer must be in hex format"));
    receiver(authenticateWithBearer(*bearer));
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

void UserAuthenticator::authenticateWithLoginAndPassword(const QByteArray& credentials,
                                                         HttpRequestContext* context,
                                                         const Receiver& receiver) const
{
    const qsizetype colon = credentials.indexOf(':');
    if (colon < 0)
        return receiver(JsonResponse::unauthorized("Invalid authentication parameters"));

    const QString userName = QString::fromUtf8(credentials.first(colon));
    const QString password = fromUtf8Exactly(credentials.sliced(colon + 1));
    const User user = m_engine->userEngine()->findUserByUserName(userName);
    if (user.isNull())
        return receiver(noSuchUser(userName));

    // The stored hash may be that of a password revoked there.
    if (user.m_properties.m_isUserFromDirectoryServer
        && m_engine->serverPropertyEngine()->directoryServerOptions().m_isDirectoryServerEnabled) {
        const auto answer = [=, this, context = QPointer(context)](LoginResponseStatus status) {
            const auto judge = [&] { receiver(judgeByDirectory(user, status)); };
            if (context)
                catchDatabaseFailure(m_engine, [&] { context->run(judge); });
        };
        return m_directoryPasswords->check(user, password, context, answer);
    }

    if (!ByteArrayUtil::areSecretsEqual(User::passwordHash(password).toUtf8(), user.m_passwordHash.toUtf8()))
        return receiver(JsonResponse::unauthorized("Invalid password"));
    receiver(admitWithPassword(user));
}

// The user is as he was when the directory was asked. He may have been renamed or deleted since.
UserAuthenticationResult UserAuthenticator::judgeByDirectory(const User& asked,
                                                             LoginResponseStatus status) const
{
    const User user = m_engine->userEngine()->findUserByUserId(asked.m_userId);
    if (user.m_userName != asked.m_userName)
        return noSuchUser(asked.m_userName);

    switch (status.value()) {
    case LoginResponseStatus::Success:
        return admitWithPassword(user);
    case LoginResponseStatus::NoSuchUserError:
        return noSuchUser(user.m_userName);
    case LoginResponseStatus::DirectoryServerInvalidCredentialsError:
        return JsonResponse::unauthorized("Invalid password");
    default:
        return JsonResponse(HttpResponseStatusCode::ServiceUnavailable,
                            "The directory cannot check the password: " + status.name());
    }
}
