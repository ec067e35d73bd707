// Finds out who sent a request. It keeps nothing but what DirectoryPasswords does, so a suspension, the end
// of a session and a new token take effect with the next request. A request shows one of these, and the
// cookie counts only without the header:
//
//     Authorization: Bearer <the id of a user session, or a web API access token, in hex>
//     Authorization: Basic <user name:password, in Base64>
//     Cookie: TarnelUserSessionId=<the id of a user session, in hex>
#pragma once

#include "http_request_processor/authentication/Requester.h"
#include "http_request_processor/json/JsonResponse.h"

#include <functional>
#include <memory>
#include <variant>

class DirectoryPasswords;
class Engine;
class HttpRequestContext;
class LoginResponseStatus;
class NetworkMessageProcessor;
class UserSessionPool;
struct User;

// The requester, or the answer with which he is turned away.
using UserAuthenticationResult = std::variant<Requester, JsonResponse>;

class UserAuthenticator
{
public:
    using Receiver = std::function<void(const UserAuthenticationResult&)>;

    UserAuthenticator(const NetworkMessageProcessor* processor, const UserSessionPool* sessions);
    ~UserAuthenticator();

    // The receiver is called at once, or later if the directory must be asked: then within the context's
    // `run`, and not at all if the client has gone.
    void authenticate(HttpRequestContext* context, const Receiver& receiver) const;

private:
    void authenticateWithHeader(const QString& authorization, HttpRequestContext* context,
                                const Receiver& receiver) const;
    UserAuthenticationResult authenticateWithBearer(const QByteArray& bearer) const;
    void authenticateWithLoginAndPassword(const QByteArray& credentials, HttpRequestContext* context,
                                          const Receiver& receiver) const;
    UserAuthenticationResult judgeByDirectory(const User& asked, LoginResponseStatus status) const;
    UserAuthenticationResult admitIfActive(const Requester& requester) const;

    const Engine* const m_engine;
    const UserSessionPool* const m_sessions;
    const std::unique_ptr<DirectoryPasswords> m_directoryPasswords;
};
