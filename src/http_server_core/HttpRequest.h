// One request as a client has sent it. Nothing in it has been judged: all of it may be a lie.
#pragma once

#include "http_server_core/HttpCookie.h"
#include "http_server_core/HttpRequestBody.h"
#include "http_server_core/HttpRequestMethod.h"

class QTcpSocket;

class HttpRequest
{
public:
    HttpRequest(QTcpSocket* socket, HttpRequestMethod method, const QString& target, HttpHeaders headers,
                std::shared_ptr<SpoolMemory> memory);

    QTcpSocket* tcpSocket() const { return m_socket; }
    const HttpRequestMethod& method() const { return m_method; }

    // The target up to its first "?", neither decoded nor cleaned of "..".
    const QString& path() const { return m_path; }
    const QString& originalUrl() const { return m_originalUrl; }
    const HttpRequestParams& query() const { return m_query; }

    const HttpHeaders& headers() const { return m_headers; }
    const HttpCookieList& cookies() const { return m_cookies; }
    HttpCookie cookie(QAnyStringView name) const { return m_cookies.findHttpCookieByName(name); }

    HttpRequestBody* body() { return &m_body; }
    const HttpRequestBody* body() const { return &m_body; }

    // What the headers of a proxy say, else the peer's address. Not a thing to base rights on.
    QString clientIP() const;

    // Segment 3 of "/api/v1/rooms/12" is 12. False, with the number untouched, if it is missing or no number.
    [[nodiscard]] bool requestPathSegmentAsInt64(int index, qint64* number) const;

    // For logs; without the values of cookies and credentials.
    QString toString() const;

private:
    QTcpSocket* const m_socket;
    const HttpRequestMethod m_method;
    const QString m_originalUrl;
    const QString m_path;
    const HttpRequestParams m_query;
    const HttpHeaders m_headers;
    const HttpCookieList m_cookies;
    HttpRequestBody m_body;
};
