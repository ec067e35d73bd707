// How a user proves who he is: a login, which gives a session, the logout, and the token for the web API.
#include "client_server_protocol/messages/Connection.h"
#include "client_server_protocol/messages/Login.h"
#include "client_server_protocol/messages/PushNotifications.h"
#include "common/ByteArrayUtil.h"
#include "common/CommitQueue.h"
#include "common/RandomUtil.h"
#include "common/Sha1.h"
#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/UserEngine.h"
#include "network/TcpConnection.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/CredentialLimit.h"
#include "network_message_processor/handlers/Families.h"
#include "network_message_processor/routines/LoginViaDirectoryServerRoutine.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSession.h"
#include "server/sessions/UserSessionPool.h"
#include "server/sessions/UserSessionUtil.h"

#include <QScopeGuard>
#include <QTimer>

namespace handlers {
namespace {

constexpr int WebApiAccessTokenSize = 16;

// A client may send the hash in place of the password. An account without a hash has no password at all, not
// an empty one.
bool isPasswordOf(const User& user, const QString& password)
{
    const QByteArray stored = user.m_passwordHash.toUtf8();
    return !stored.isEmpty() && password.size() <= MaxCredentialLength
           && (ByteArrayUtil::areSecretsEqual(User::passwordHash(password).toUtf8(), stored)
               || ByteArrayUtil::areSecretsEqual(password.toUtf8(), stored));
}

bool belongsToDirectory(const QString& userName, const Engine* engine)
{
    if (!engine->serverPropertyEngine()->directoryServerOptions().m_isDirectoryServerEnabled)
        return false;
    const User user = engine->userEngine()->findUserByUserName(userName);
    return user.isNull() || user.m_properties.m_isUserFromDirectoryServer;
}

LoginResponseStatus checkCredentials(const User& user, const QString& password)
{
    if (user.isNull())
        return LoginResponseStatus::NoSuchUserError;
    if (user.m_status != UserStatus::Active)
        return LoginResponseStatus::AccountIsNotActiveError;
    if (!isPasswordOf(user, password))
        return LoginResponseStatus::InvalidPasswordError;
    return LoginResponseStatus::Success;
}

// A phone's session outlives its connections, and would otherwise get every push twice after a new login.
UserSession* findUserSessionForMobileDevice(qint64 userId, const LoginRequest& request,
                                            const UserSessionPool* sessions)
{
    if (!request.clientType().isMobile())
        return nullptr;
    for (UserSession* session : sessions->userSessionsByUserId(userId)) {
        if (session->clientType() == request.clientType()
            && session->clientDeviceToken() == request.clientDeviceToken() && !session->isEnding())
            return session;
    }
    return nullptr;
}

UserSession* createSession(qint64 userId, const LoginRequest& request, UserSessionPool* sessions)
{
    UserSessionSnapshotProperties properties;
    properties.m_clientType = request.clientType();
    properties.m_clientDeviceToken = request.clientDeviceToken();
    properties.m_isUseProductionAPNs = request.isClientSignedByProductionCertificate();
    return sessions->createUserSession(userId, UserSessionUtil::generateUserSessionId(), properties);
}

// False if the connection stays with a session that it had before.
bool bindConnection(const UserSession* session, TcpConnection* connection)
{
    const bool wasUnbound = connection->userSessionId().isEmpty();
    connection->setUserSessionId(session->userSessionId());
    // A new session has no key yet. The server sends it when it is made.
    if (!session->udpCryptKey().isEmpty())
        connection->sendToClient(UdpCryptKeyChangedEvent(session->udpCryptKey()), IfWritesLost::Drop);
    return wasUnbound;
}

LoginResponse refusalOf(const LoginRequest& request, LoginResponseStatus status,
                        const RequestContext& context)
{
    return LoginResponse(request.requestId(), status, {}, /*userId=*/-1,
                         context.server()->config().m_isCloudModeEnabled);
}

// A client waits for this response only: it must come even if the transaction fails in which others write.
void answer(Reply<LoginResponse>& reply, const LoginResponse& response, const LoginRequest& request,
            const RequestContext& context)
{
    reply.send(response, /*ifWritesLost=*/refusalOf(request, LoginResponseStatus::UnknownError, context));
}

void refuse(Reply<LoginResponse>& reply, LoginResponseStatus status, const LoginRequest& request,
            const RequestContext& context)
{
    answer(reply, refusalOf(request, status, context), request, context);
}

// If the commit fails the client is told so, and is left with nothing that this login has given him.
void admit(const User& user, const LoginRequest& request, const RequestContext& context,
           Reply<LoginResponse>& reply)
{
    UserSessionPool* sessions = context.server()->userSessionPool();
    UserSession* reused = findUserSessionForMobileDevice(user.m_userId, request, sessions);
    if (reused)
        qDebug() << "UserSession found for" << request.clientType().name() << "mobile device";
    UserSession* session = reused ? reused : createSession(user.m_userId, request, sessions);

    answer(reply,
           LoginResponse(request.requestId(), LoginResponseStatus::Success, session->userSessionId(),
                         user.m_userId, context.server()->config().m_isCloudModeEnabled),
           request, context);

    CommitQueue* commitQueue = context.engine()->commitQueue();
    TcpConnection* connection = context.findRequesterConnection();
    if (connection && bindConnection(session, connection))
        commitQueue->afterCommit(connection, {},
                                 /*ifLost=*/[connection] { connection->clearUserSessionId(); });
    if (!reused)
        commitQueue->afterCommit(session, {}, /*ifLost=*/[session] { delete session; });
    sessions->limitUnusedSessions(user.m_userId, request.clientType());
}

// Refuses the login with UnknownError when it is destroyed, for the case that the database has thrown. In all
// others the client has been answered by then, or somebody else has taken the reply over, and this changes
// nothing.
auto lastResort(const LoginRequest& request, const RequestContext& context, Reply<LoginResponse>& reply)
{
    return qScopeGuard([&] { refuse(reply, LoginResponseStatus::UnknownError, request, context); });
}

void loginViaLocalDatabase(const QString& userName, const LoginRequest& request,
                           const RequestContext& context, Reply<LoginResponse>& reply)
{
    const User user = context.engine()->userEngine()->findUserByUserName(userName);
    const LoginResponseStatus status = checkCredentials(user, request.password());
    if (status != LoginResponseStatus::Success)
        return refuse(reply, status, request, context);
    if (DeviceTokenLimit.refusalOf(request.clientDeviceToken()))
        return refuse(reply, LoginResponseStatus::UnknownError, request, context);
    admit(user, request, context, reply);
}

// Never without the directory's word: the stored hash may be that of a password revoked there.
void loginViaDirectoryServer(const LoginRequest& request, const RequestContext& context,
                             Reply<LoginResponse>& reply)
{
    const auto refuseWith = [&](LoginResponseStatus status) { refuse(reply, status, request, context); };
    TarnelServer* server = context.server();
    if (request.userName().size() > MaxCredentialLength)
        return refuseWith(LoginResponseStatus::NoSuchUserError);
    if (request.password().size() > MaxCredentialLength)
        return refuseWith(LoginResponseStatus::DirectoryServerInvalidCredentialsError);
    if (DeviceTokenLimit.refusalOf(request.clientDeviceToken()))
        return refuseWith(LoginResponseStatus::UnknownError);
    std::unique_ptr<Place> place = context.directoryLogins()->ask(context.findClient());
    if (!place)
        return refuseWith(LoginResponseStatus::DirectoryServerUnavailableError);

    auto* routine = new LoginViaDirectoryServerRoutine(
        request.userName(), request.password(), LoginViaDirectoryServerRoutine::SynchronizeUser,
        std::move(place), context.engine(), server->config(), /*parent=*/server);
    if (const QObject* client = context.findClient()) // who gives up his place when he leaves
        QObject::connect(client, &QObject::destroyed, routine, &QObject::deleteLater);
    QObject::connect(routine, &LoginViaDirectoryServerRoutine::done,
                     [request, context, reply = std::move(reply)](LoginResponseStatus status,
                                                                  const QString& userName) mutable {
                         const auto guard = lastResort(request, context, reply);
                         if (status == LoginResponseStatus::Success)
                             loginViaLocalDatabase(userName, request, context, reply);
                         else
                             refuse(reply, status, request, context);
                     });
}

void runLogin(const LoginRequest& request, const RequestContext& context, Reply<LoginResponse> reply)
{
    const auto guard = lastResort(request, context, reply);
    if (belongsToDirectory(request.userName(), context.engine()))
        loginViaDirectoryServer(request, context, reply);
    else
        loginViaLocalDatabase(request.userName(), request, context, reply);
}

void login(const LoginRequest& request, const RequestContext& context, Reply<LoginResponse> reply)
{
    QTimer::singleShot(0, context.server(), [request, context, reply = std::move(reply)]() mutable {
        runLogin(request, context, std::move(reply));
    });
}

// The session takes its connections with it, after this answer has gone out.
LogoutResponse logout(const LogoutRequest& request, const RequestContext& context)
{
    if (UserSession* session = context.findRequesterSession())
        session->end();
    return LogoutResponse(request.requestId());
}

// Only a digest is kept: the token itself exists in this answer alone.
RenewWebApiAccessTokenResponse renewWebApiAccessToken(const RenewWebApiAccessTokenRequest& request,
                                                      const RequestContext& context)
{
    const qint64 userId = request.targetUserId();
    if (context.engine()->userEngine()->findUserByUserId(userId).isNull()) {
        qCritical().nospace() << "User not found by userId=" << userId;
        return RenewWebApiAccessTokenResponse(request.requestId(), QByteArray());
    }

    const QByteArray token = RandomUtil::randomByteArray(WebApiAccessTokenSize);
    ServerPropertyEngine* properties = context.engine()->serverPropertyEngine();
    WebApiAccessTokens tokens = properties->webApiAccessTokens();
    tokens.insert(WebApiAccessToken::of(userId, WebApiAccessToken::NeverExpires, Sha1::hash(token)));
    properties->setWebApiAccessTokens(tokens);
    return RenewWebApiAccessTokenResponse(request.requestId(), token);
}

} // namespace

HandlerRows loginRows()
{
    return {
        beforeLogin(login),
        on(gate::always, logout),
        on(gate::renewToken, renewWebApiAccessToken),
    };
}

} // namespace handlers
