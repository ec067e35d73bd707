#include "http_request_processor/api/WebApi.h"

#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "http_request_processor/api/RouteTable.h"
#include "http_server_core/HttpRequestContext.h"

WebApi::WebApi(const ApiServices& services, const UserSessionPool* sessions)
    : m_services(services),
      m_authenticator(services.m_processor, sessions)
{
}

bool WebApi::isWebApiRequest(const HttpRequest& request)
{
    return request.path().startsWith(u"/api/v");
}

void WebApi::handle(HttpRequestContext* context) const
{
    const Route* route = findRoute(*context->request());
    const bool isSwitchedOn =
        m_services.m_engine->serverPropertyEngine()->webClientOptions().m_isWebApiEnabled
        || (route && route->m_access == Route::LoggedInEvenIfApiIsOff);
    if (!isSwitchedOn)
        return context->abortConnection();

    context->response()->setContentType(JsonResponse::ContentType);
    if (!route)
        return JsonResponse::badRequest("Wrong request path").setTo(context->response());
    if (route->m_access == Route::Anybody)
        return ApiCall(context, Requester(), m_services).run(route->m_handler);

    m_authenticator.authenticate(context, [this, context, route](const UserAuthenticationResult& result) {
        if (const auto* refusal = std::get_if<JsonResponse>(&result))
            return refusal->setTo(context->response());

        context->session(); // clients get its cookie, which proves nothing
        ApiCall(context, std::get<Requester>(result), m_services).run(route->m_handler);
    });
}
