// Finds out who sent a request. It keeps nothing, so a suspension, the end of a session and a new token take
// effect with the next request. A request shows one of these, and the cookie counts only without the header:
//
//     Authorization: Bearer <the id of a user session, or a web API access token, in hex>
//     Authorization: Basic <user name:password, in Base64>
//     Cookie: TarnelUserSessionId=<the id of a user session, in hex>
#pragma once

#include "http_request_processor/authentication/Requester.h"
#include "http_request_processor/json/JsonResponse.h"

#include <variant>

class Engine;
class HttpRequest;
class UserSessionPool;

// The requester, or the answer with which he is turned away.
using UserAuthenticationResult = std::variant<Requester, JsonResponse>;

class UserAuthenticator
{
public:
    UserAuthenticator(const Engine* engine, const UserSessionPool* sessions);

    UserAuthenticationResult authenticate(const HttpRequest& request) const;

private:
    UserAuthenticationResult authenticateWithHeader(const QString& authorization) const;
    UserAuthenticationResult authenticateWithBearer(const QByteArray& bearer) const;
    UserAuthenticationResult authenticateWithLoginAndPassword(const QByteArray& credentials) const;
    UserAuthenticationResult admitIfActive(const Requester& requester) const;

    const Engine* const m_engine;
    const UserSessionPool* const m_sessions;
};
