/*
 * Sets up what all connections share, the spool memory and the session pool, and gives each socket
 * a handler of its own. Sockets come from the caller or from the server's own listener, and both
 * take the same way in. Sessions are found by cookie or created here, and subclasses can supply
 * their own contexts and sessions.
 */
#include "http_server_core/HttpServer.h"

#include "http_server_core/impl/HttpSessionPool.h"
#include "http_server_core/impl/ServerSocketHandler.h"
#include "http_server_core/impl/TcpListener.h"

using namespace http_server_core_impl;

HttpServer::HttpServer(Dispatch dispatch, const HttpLimits& limits, QObject* parent)
    : QObject(parent),
      m_dispatch(dispatch),
      m_limits(limits),
      m_spoolMemory(std::make_shared<SpoolMemory>(limits.m_maxSizeInMemory)),
      m_sessionPool(std::make_unique<HttpSessionPool>(limits.m_maxSessionCount))
{
}

// Defined here because the header only declares the pool and the listener, and their unique_ptr
// members need the complete types to delete them.
HttpServer::~HttpServer() = default;

void HttpServer::handleIncomingConnection(QTcpSocket* socket)
{
    // No pointer is kept: the handler is given m_connections as its parent.
    new ServerSocketHandler(this, socket, &m_connections);
}

void HttpServer::startHttpListener(const QString& host, quint16 port)
{
    // Plain HTTP takes the same path, with a null certificate and key.
    startHttpsListener(host, port, QSslCertificate(), QSslKey());
}

void HttpServer::startHttpsListener(const QString& host, quint16 port, const QSslCertificate& certificate,
                                    const QSslKey& privateKey)
{
    // A second call leaves the first listener and its port as they are.
    if (m_listener) {
        qWarning() << "TcpListener is already exist.";
        return;
    }
    m_listener = std::make_unique<TcpListener>(certificate, privateKey);
    // Connected before listening starts, so the slot is in place for the first connection.
    connect(m_listener.get(), &TcpListener::connectionReady, this, &HttpServer::handleIncomingConnection);
    if (!m_listener->listenAt(host, port))
        std::exit(1);
    qDebug() << "HttpListener is waiting for incoming connections.";
}

quint16 HttpServer::listenerPort() const
{
    return m_listener ? m_listener->serverPort() : 0;
}

std::shared_ptr<HttpSession> HttpServer::getOrCreateHttpSession(HttpRequestContext* context)
{
    const QString cookieName = QStringLiteral("SessionId");
    const QByteArray presentedId = context->request()->cookie(cookieName).value().toUtf8();
    // An id that the pool does not know is dropped; the cookie below carries the new session's own
    // id.
    if (std::shared_ptr<HttpSession> known = m_sessionPool->findSessionBySessionId(presentedId))
        return known;

    std::shared_ptr<HttpSession> session = createHttpSession(context);
    m_sessionPool->registerSession(session);
    HttpCookie cookie(cookieName, QString::fromLatin1(session->sessionId()));
    cookie.setPath(QStringLiteral("/"));
    cookie.setSameSite(QStringLiteral("Strict"));
    // Browsers do not send a Secure cookie back over plain HTTP, so setting it there would lose
    // the session with the next request.
    cookie.setSecure(context->isSslSecured());
    cookie.setHttpOnly(true);
    // addCookie does nothing once the response is sent, so a new session has to be asked for
    // before that, or the client never learns its id.
    context->response()->addCookie(cookie);
    return session;
}

std::unique_ptr<HttpRequestContext> HttpServer::createHttpRequestContext(std::unique_ptr<HttpRequest> request)
{
    return std::make_unique<HttpRequestContext>(this, std::move(request));
}

std::shared_ptr<HttpSession> HttpServer::createHttpSession(HttpRequestContext*)
{
    return std::make_shared<HttpSession>();
}
