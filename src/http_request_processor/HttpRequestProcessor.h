// The web side of the server. It takes the sockets that the listener has recognised as HTTP, sends those
// without TLS to https, and hands each request to the web API or to the web client's files. Sockets that ask
// for an upgrade go to the WebSocket server.
#pragma once

#include "http_request_processor/api/WebApi.h"
#include "http_request_processor/web_client/StaticHtmlRequestHandler.h"

#include <QObject>

class HttpServer;
class QTcpSocket;
class WebSocketServer;

class HttpRequestProcessor : public QObject
{
public:
    // All that it is given must outlive it. Without a directory the built-in web client is served.
    HttpRequestProcessor(const ApiServices& services, const UserSessionPool* sessions,
                         const QString& webRootDir);
    ~HttpRequestProcessor() override;

    void onNewHttpConnection(QTcpSocket* socket);
    void onNewWebSocketConnection(QTcpSocket* socket);

private:
    void onHttpRequestContext(HttpRequestContext* context);
    void handleWebClientRequest(HttpRequestContext* context);

    const Engine* const m_engine;
    StaticHtmlRequestHandler m_webClient;
    const WebApi m_webApi;
    const std::unique_ptr<HttpServer> m_httpServer;
    const std::unique_ptr<WebSocketServer> m_webSocketServer;
};
