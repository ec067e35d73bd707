// The answer to one request: fill it in, then send it. Once it is sent, every further setter and `send` does
// nothing. Its length and a range are worked out when it is written.
//
//     response->setContentType("text/plain");
//     response->send(HttpResponseStatusCode::NotFound, "No such thing");
#pragma once

#include "http_server_core/HttpCookie.h"
#include "http_server_core/HttpHeaders.h"
#include "http_server_core/HttpResponseStatusCode.h"

#include <QFile>

#include <functional>
#include <memory>
#include <optional>

class HttpResponse
{
public:
    explicit HttpResponse(std::function<void()> onSent = {});

    const HttpResponseStatusCode& statusCode() const { return m_statusCode; }
    HttpHeaders& headers() { return m_headers; }
    const HttpHeaders& headers() const { return m_headers; }
    bool isSent() const { return m_isSent; }

    bool hasBody() const { return m_bytes || m_device; }
    qint64 bodySize() const { return m_bytes ? m_bytes->size() : m_device ? m_device->size() : 0; }
    // False if a device gives less than that.
    [[nodiscard]] bool readBody(qint64 position, qint64 size, char* target) const;

    void setStatusCode(HttpResponseStatusCode statusCode);
    void setContentType(const QString& type);
    void addCookie(const HttpCookie& cookie);
    void setMessageBody(const QByteArray& bytes);
    // An open device with random access. It is read piece by piece while the client takes it.
    void setMessageBody(std::shared_ptr<QIODevice> device);
    void cleanupMessageBody();

    void send();
    void send(HttpResponseStatusCode statusCode);
    void send(const QByteArray& body);
    void send(HttpResponseStatusCode statusCode, const QByteArray& body);
    // An open file; without one nothing is sent. If the type is "application/octet-stream" it gets an "ETag",
    // by which a download resumes.
    void send(std::unique_ptr<QFile> file);

    // A status that is no redirection becomes 303.
    void redirect(const QString& url, HttpResponseStatusCode statusCode);

    QByteArray statusLine() const { return m_statusCode.statusLine(); }
    bool isOctetStream() const { return m_headers.contentType() == u"application/octet-stream"; }

    QString toString() const;

private:
    std::function<void()> m_onSent;
    HttpResponseStatusCode m_statusCode;
    HttpHeaders m_headers;
    std::optional<QByteArray> m_bytes; // the body is one of these two, or none
    std::shared_ptr<QIODevice> m_device;
    bool m_isSent = false;
};
