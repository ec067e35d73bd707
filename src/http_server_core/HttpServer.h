// Turns connections into requests, and writes their answers back. A connection has one request at a time: the
// next is not read before the answer to the last has left. Bad input gets no answer but a closed connection.
//
//     connect(&server, &HttpServer::httpRequest, [](HttpRequestContext* context) {
//         context->response()->send("You asked for " + context->request()->path().toUtf8());
//     });
//     server.handleIncomingConnection(socket);
#pragma once

#include "http_server_core/HttpLimits.h"
#include "http_server_core/HttpRequestContext.h"

class QSslCertificate;
class QSslKey;
class QTcpSocket;

namespace http_server_core_impl {
class HttpSessionPool;
class ServerSocketHandler;
class TcpListener;
} // namespace http_server_core_impl

class HttpServer : public QObject
{
    Q_OBJECT

public:
    // After its headers a request can be refused before its body costs anything. Whoever wants the body then
    // asks for it, at once or when he knows who is sending: HttpRequestContext::receiveBody.
    enum class Dispatch { AfterBody, AfterHeaders };

    explicit HttpServer(QObject* parent = nullptr) : HttpServer(Dispatch::AfterBody, {}, parent) {}
    HttpServer(Dispatch dispatch, const HttpLimits& limits, QObject* parent = nullptr);
    ~HttpServer() override;

    // Takes over a connected socket, plain or encrypted, with whatever it has received so far.
    void handleIncomingConnection(QTcpSocket* socket);

    // For a server with a port of its own, one at most. They end the process if they cannot listen.
    void startHttpListener(const QString& host, quint16 port);
    void startHttpsListener(const QString& host, quint16 port, const QSslCertificate& certificate,
                            const QSslKey& privateKey);
    quint16 listenerPort() const;

    // For answers that may have to wait long for their clients.
    std::shared_ptr<SpoolMemory> spoolMemory() const { return m_spoolMemory; }

    std::shared_ptr<HttpSession> getOrCreateHttpSession(HttpRequestContext* context);

signals:
    // The receiver sends the context's response, at once or later.
    void httpRequest(HttpRequestContext* context);

protected:
    virtual std::unique_ptr<HttpRequestContext>
    createHttpRequestContext(std::unique_ptr<HttpRequest> request);
    virtual std::shared_ptr<HttpSession> createHttpSession(HttpRequestContext* context);

private:
    friend class http_server_core_impl::ServerSocketHandler;

    const Dispatch m_dispatch;
    const HttpLimits m_limits;
    const std::shared_ptr<SpoolMemory> m_spoolMemory;
    const std::unique_ptr<http_server_core_impl::HttpSessionPool> m_sessionPool;
    std::unique_ptr<http_server_core_impl::TcpListener> m_listener;
    QObject m_connections; // their parent; last, since they use all of the above
};
