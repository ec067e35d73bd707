// An HTTP client on one connection, which waits by running the event loop: the server may live in the same
// thread. It asks to keep the connection alive, and never reconnects.
//
//     HttpTestClient alice(port);
//     alice.setHeader("Authorization", "Bearer " + token);
//     EXPECT_EQ(alice.get("/api/v1/rooms").m_status, 200);
#pragma once

#include "http_server_core/HttpHeaders.h"

#include <QJsonObject>
#include <QSslSocket>

struct HttpAnswer
{
    int m_status = 0;  // 0 if the connection ended, or the time ran out, before a whole answer had come
    QByteArray m_head; // status line and headers as they came
    HttpHeaders m_headers;
    QByteArray m_body;

    QString header(QAnyStringView name) const { return m_headers.headerValue(name); }
    // The value that a "Set-Cookie" gives it; null if none does.
    QString cookie(const QString& name) const;
    QJsonObject json() const;

    QString toString() const { return m_head + m_body.left(1000); }
};

struct FormPart
{
    HttpHeaders m_headers;
    QByteArray m_data;

    static FormPart file(const QString& fileName, const QByteArray& data,
                         const QString& contentType = "application/octet-stream");
};

class HttpTestClient
{
public:
    enum Transport { Tls, Plain };
    static constexpr char FormContentType[] = "multipart/form-data; boundary=TestBoundary";

    explicit HttpTestClient(quint16 port, Transport transport = Tls);
    ~HttpTestClient();

    // For all later requests. "Host" and "Connection" are there from the start.
    void setHeader(const QString& name, const QString& value) { m_headers.append(name, value); }
    void removeHeader(const QString& name) { m_headers.remove(name); }

    HttpAnswer ask(const QByteArray& method, const QString& target, const HttpHeaders& headers = {},
                   const QByteArray& body = {});
    HttpAnswer get(const QString& target, const HttpHeaders& headers = {})
    {
        return ask("GET", target, headers);
    }
    HttpAnswer postJson(const QString& target, const QJsonObject& object);
    HttpAnswer postForm(const QString& target, const QList<FormPart>& parts);

    // The halves of `ask`. A body that is not null gets its "Content-Length".
    QByteArray bytesOf(const QByteArray& method, const QString& target, const HttpHeaders& headers = {},
                       const QByteArray& body = {}) const;
    void sendRaw(const QByteArray& bytes);
    HttpAnswer receive(const QByteArray& method = "GET");

    static QByteArray formOf(const QList<FormPart>& parts);

    // From now on the server's bytes stay in the network, until the client resumes, receives an answer, or
    // waits for the end.
    void stopReading();
    void resumeReading();

    bool isClosed() const { return m_socket.state() == QAbstractSocket::UnconnectedState; }
    [[nodiscard]] bool waitUntilClosed();

    // What has come and is no part of an answer that was received.
    const QByteArray& unreadBytes() const { return m_received; }
    QSslSocket& socket() { return m_socket; }

private:
    QSslSocket m_socket;
    HttpHeaders m_headers;
    QByteArray m_received;
    bool m_isReading = true;
};
