// The road of every request under /api/v: is there a route, is it switched on, who is asking, and then the
// route's handler. docs/web-api.md shows it from outside.
#pragma once

#include "http_request_processor/api/ApiCall.h"
#include "http_request_processor/authentication/UserAuthenticator.h"

class WebApi
{
public:
    WebApi(const ApiServices& services, const UserSessionPool* sessions);

    static bool isWebApiRequest(const HttpRequest& request);
    void handle(HttpRequestContext* context) const;

private:
    const ApiServices m_services;
    const UserAuthenticator m_authenticator;
};
