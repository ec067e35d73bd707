/*
 * Ties a request to its response: the end of the body is passed on as bodyEnded, and sending the
 * response leads to releaseResponse. Failures and a handed-over connection leave this path by
 * methods of their own.
 */
#include "http_server_core/HttpRequestContext.h"

#include "http_server_core/HttpServer.h"

#include <QSslSocket>

// The lambda makes a virtual call when the response is sent, so an override of releaseResponse
// takes effect.
HttpRequestContext::HttpRequestContext(HttpServer* server, std::unique_ptr<HttpRequest> request)
    : m_server(server),
      m_request(std::move(request)),
      m_response([this] { releaseResponse(); })
{
    connect(m_request->body(), &HttpRequestBody::readyRead, this, &HttpRequestContext::bodyEnded);
}

bool HttpRequestContext::isSslSecured() const
{
    const auto* socket = qobject_cast<const QSslSocket*>(m_request->tcpSocket());
    return socket && socket->isEncrypted();
}

HttpSession* HttpRequestContext::session()
{
    if (!m_session)
        m_session = m_server->getOrCreateHttpSession(this);
    return m_session.get();
}

void HttpRequestContext::receiveBody(const std::function<void()>& then)
{
    // Connected before bodyWanted is emitted, since bodyEnded may come during that very call. The
    // connection serves once.
    connect(this, &HttpRequestContext::bodyEnded, this, then, Qt::SingleShotConnection);
    emit bodyWanted();
}

void HttpRequestContext::failUnlessAnswered()
{
    if (m_response.isSent())
        return;
    // The failure has no callback for sending, so the release must be called by hand.
    replaceResponseByFailure();
    releaseResponse();
}

void HttpRequestContext::abortConnection()
{
    m_request->tcpSocket()->abort();
}

QTcpSocket* HttpRequestContext::releaseConnection()
{
    emit connectionReleased();

    QByteArray head =
        (m_request->method().name() + ' ' + m_request->originalUrl() + " HTTP/1.1\r\n").toUtf8();
    m_request->headers().appendTo(&head);
    head.append("\r\n");
    QTcpSocket* socket = m_request->tcpSocket();
    // ungetChar puts a byte in front of what is unread, so the head goes in from its last byte to
    // its first.
    for (auto byte = head.crbegin(); byte != head.crend(); ++byte)
        socket->ungetChar(*byte);
    return socket;
}

void HttpRequestContext::replaceResponseByFailure()
{
    HttpResponse failure;
    failure.setStatusCode(HttpResponseStatusCode::InternalServerError);
    describeFailure(&failure);
    failure.send();
    m_response = std::move(failure);
}
