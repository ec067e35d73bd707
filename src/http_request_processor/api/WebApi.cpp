/*
 * Takes a request from its path to its handler. The route is found first, then the switch is
 * tested, then the requester is authenticated unless the route is open to anybody. After that the
 * judge may refuse, the body is received, and the handler runs when it is the requester's turn.
 */
#include "http_request_processor/api/WebApi.h"

#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "http_request_processor/api/JsonBody.h"
#include "http_request_processor/api/RouteTable.h"
#include "http_server_core/HttpRequestContext.h"

namespace {

void runWithBody(const Route& route, const ApiCall& call)
{
    if (route.m_judge)
        call.run(route.m_judge);
    // An answer sent by now, whether the judge refused or failed, ends the route before the body
    // is taken.
    if (call.response()->isSent())
        return;
    // The route may be captured by reference, because findRoute() hands out rows of a static
    // table.
    call.context()->receiveBody([&route, call] {
        if (call.request().body()->isReadyRead())
            call.runInTurn(route.m_handler);
        else
            call.answer(JsonResponse::noDiskSpaceError());
    });
}

// A stranger may send a little JSON. A form would go to the disk, so it is not taken: his request counts as
// one without a body.
void runForStranger(const Route& route, const ApiCall& call)
{
    const HttpHeaders& headers = call.request().headers();
    if (headers.isMultipart())
        call.run(route.m_handler);
    else if (headers.contentLength() > JsonBody::MaxSize)
        call.answer(JsonBody::tooLargeError());
    else
        runWithBody(route, call);
}

} // namespace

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
    // The route is looked up before this test because its access rule can override the switch.
    // While the API is off, an unknown path ends in an aborted connection, just like an ordinary
    // route.
    const bool isSwitchedOn =
        m_services.m_engine->serverPropertyEngine()->webClientOptions().m_isWebApiEnabled
        || (route && route->m_access == Route::LoggedInEvenIfApiIsOff);
    if (!isSwitchedOn)
        return context->abortConnection();

    context->response()->setContentType(JsonResponse::ContentType);
    if (!route)
        return JsonResponse::badRequest("Wrong request path").setTo(context->response());
    if (route->m_access == Route::Anybody)
        return runForStranger(*route, ApiCall(context, Requester(), m_services));

    // The callback uses this object, so it must outlive the authentications that are under way.
    m_authenticator.authenticate(context, [this, context, route](const UserAuthenticationResult& result) {
        if (const auto* refusal = std::get_if<JsonResponse>(&result))
            return refusal->setTo(context->response());

        context->session(); // clients get its cookie, which proves nothing
        runWithBody(*route, ApiCall(context, std::get<Requester>(result), m_services));
    });
}
