/*
 * Receives connections and decides who answers each request. Sockets go to the HTTP server or the
 * WebSocket server; the HTTP server turns what it reads into contexts and signals them back to
 * onHttpRequestContext. There a request passes the checks for a host and for encryption, may leave
 * as a WebSocket, and otherwise reaches the web API or the web client.
 */
#include "http_request_processor/HttpRequestProcessor.h"

#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "http_request_processor/TarnelHttpRequestContext.h"
#include "http_request_processor/web_socket/WebSocketServer.h"
#include "http_server_core/HttpServer.h"

namespace {

class TarnelHttpServer : public HttpServer
{
public:
    explicit TarnelHttpServer(CommitQueue* commitQueue)
        : HttpServer(Dispatch::AfterHeaders, {}),
          m_commitQueue(commitQueue)
    {
    }

private:
    // Gives each context the commit queue, which the base class knows nothing of.
    std::unique_ptr<HttpRequestContext>
    createHttpRequestContext(std::unique_ptr<HttpRequest> request) override
    {
        return std::make_unique<TarnelHttpRequestContext>(this, std::move(request), m_commitQueue);
    }

    CommitQueue* const m_commitQueue;
};

// All three conditions must hold. A POST with the same headers is handled as an ordinary request.
bool asksForWebSocket(const HttpRequest& request)
{
    return request.method() == HttpRequestMethod::Get
           && request.headers().headerValue(u"Upgrade").compare(u"websocket", Qt::CaseInsensitive) == 0
           && request.headers().connection().contains(u"upgrade", Qt::CaseInsensitive);
}

} // namespace

// Members are initialised in the order of their declaration, and both servers are built from
// m_engine, so it has to be declared before them.
HttpRequestProcessor::HttpRequestProcessor(const ApiServices& services, const UserSessionPool* sessions,
                                           const QString& webRootDir)
    : m_engine(services.m_engine),
      m_webClient(webRootDir),
      m_webApi(services, sessions),
      m_httpServer(std::make_unique<TarnelHttpServer>(m_engine->commitQueue())),
      m_webSocketServer(std::make_unique<WebSocketServer>(m_engine, sessions))
{
    connect(m_httpServer.get(), &HttpServer::httpRequest, this, &HttpRequestProcessor::onHttpRequestContext);
}

HttpRequestProcessor::~HttpRequestProcessor() = default;

void HttpRequestProcessor::onNewHttpConnection(QTcpSocket* socket)
{
    m_httpServer->handleIncomingConnection(socket);
}

void HttpRequestProcessor::onNewWebSocketConnection(QTcpSocket* socket)
{
    m_webSocketServer->handleConnection(socket);
}

void HttpRequestProcessor::onHttpRequestContext(HttpRequestContext* context)
{
    const HttpRequest& request = *context->request();
    HttpResponse* response = context->response();

    // Checked first because the redirect below is built from it; without a host there would be no
    // address to send the client to.
    const QString host = request.headers().headerValue(u"Host");
    if (host.isEmpty())
        return response->send(HttpResponseStatusCode::BadRequest);
    // Comes before the question for a WebSocket, so an unencrypted request for one is redirected
    // too.
    if (!context->isSslSecured())
        return response->redirect("https://" + host + request.originalUrl(),
                                  HttpResponseStatusCode::MovedPermanently);

    // The listener sends on a WebSocket that begins a connection. Reverse proxies also ask for one on a
    // connection that has brought other requests.
    if (asksForWebSocket(request))
        return onNewWebSocketConnection(context->releaseConnection());

    // Set before the request is handed on, so that the answer to OPTIONS carries them as well. The
    // two early answers above go out without them.
    TarnelHttpRequestContext::addCrossOriginAndCacheHeaders(response);
    if (request.method() == HttpRequestMethod::Options)
        response->send();
    else if (WebApi::isWebApiRequest(request))
        m_webApi.handle(context);
    else
        handleWebClientRequest(context);
}

void HttpRequestProcessor::handleWebClientRequest(HttpRequestContext* context)
{
    // Read for each request, so a changed setting holds from the next one on. When the client is
    // switched off, the connection is cut without a response, while the web API still answers.
    if (!m_engine->serverPropertyEngine()->webClientOptions().m_isWebClientEnabled)
        return context->abortConnection();
    m_webClient.handle(context);
}
