/*
 * Speaks HTTP/1.1 over one plain or TLS connection that stays open between requests. The JSON and
 * form posts are built on ask(), which composes the bytes, sends them and waits for the answer.
 * What arrives gathers in m_received, from which receive() cuts one answer by the end of its head
 * and its content length, leaving the rest for the next call. While reading is stopped the bytes
 * stay in the socket; receiving or waiting for the close starts it again.
 */
#include "support/http/HttpTestClient.h"

#include "support/AnyCertificate.h"
#include "support/Wait.h"

#include <QJsonDocument>

QString HttpAnswer::cookie(const QString& name) const
{
    for (const HttpHeader& header : m_headers.all()) {
        // For the name "sid" and the value "sid=abc; Path=/" the semicolon is at 7, so 7 - 3 - 1 =
        // 3 characters are taken from position 4: "abc".
        if (header.hasName("Set-Cookie") && header.value().startsWith(name + "="))
            return header.value().sliced(name.size() + 1, header.value().indexOf(';') - name.size() - 1);
    }
    return {};
}

QJsonObject HttpAnswer::json() const
{
    // A body that is not a JSON object gives an empty object.
    return QJsonDocument::fromJson(m_body).object();
}

FormPart FormPart::file(const QString& fileName, const QByteArray& data, const QString& contentType)
{
    return {{{"Content-Disposition", "form-data; name=\"file\"; filename=\"" + fileName + "\""},
             {"Content-Type", contentType}},
            data};
}

HttpTestClient::HttpTestClient(quint16 port, Transport transport)
    : m_headers{{"Host", "localhost:" + QString::number(port)}, {"Connection", "keep-alive"}}
{
    m_socket.setSslConfiguration(acceptingAnyCertificate());

    QObject::connect(&m_socket, &QSslSocket::connected,
                     [this] { m_socket.setSocketOption(QAbstractSocket::LowDelayOption, 1); });
    QObject::connect(&m_socket, &QSslSocket::readyRead, [this] {
        if (m_isReading)
            m_received += m_socket.readAll();
    });
    if (transport == Tls)
        m_socket.connectToHostEncrypted("127.0.0.1", port);
    else
        m_socket.connectToHost("127.0.0.1", port);
}

HttpTestClient::~HttpTestClient()
{
    // Keeps the readyRead handler from gathering bytes while the socket is torn down.
    m_isReading = false;
    m_socket.abort();
}

HttpAnswer HttpTestClient::ask(const QByteArray& method, const QString& target, const HttpHeaders& headers,
                               const QByteArray& body)
{
    sendRaw(bytesOf(method, target, headers, body));
    return receive(method);
}

HttpAnswer HttpTestClient::postJson(const QString& target, const QJsonObject& object)
{
    return ask("POST", target, {{"Content-Type", "application/json"}},
               QJsonDocument(object).toJson(QJsonDocument::Compact));
}

HttpAnswer HttpTestClient::postForm(const QString& target, const QList<FormPart>& parts)
{
    return ask("POST", target, {{"Content-Type", FormContentType}}, formOf(parts));
}

QByteArray HttpTestClient::bytesOf(const QByteArray& method, const QString& target,
                                   const HttpHeaders& headers, const QByteArray& body) const
{
    HttpHeaders all = m_headers;
    // Null and empty differ here: a null body sends no length at all, an empty one sends
    // "Content-Length: 0".
    if (!body.isNull())
        all.append("Content-Length", QString::number(body.size()));
    for (const HttpHeader& header : headers.all())
        all.append(header.name(), header.value());
    // The lone line break after the headers is the blank line that ends the head.
    return method + " " + target.toUtf8() + " HTTP/1.1\r\n" + all.toByteArray() + "\r\n" + body;
}

QByteArray HttpTestClient::formOf(const QList<FormPart>& parts)
{
    QByteArray bytes;
    // The boundary has to match the one in FormContentType, and must not occur in a part's data.
    for (const FormPart& part : parts)
        bytes += "--TestBoundary\r\n" + part.m_headers.toByteArray() + "\r\n" + part.m_data + "\r\n";
    // The two trailing dashes mark the end of the whole form.
    return bytes + "--TestBoundary--\r\n";
}

void HttpTestClient::sendRaw(const QByteArray& bytes)
{
    if (!isClosed())
        m_socket.write(bytes);
}

HttpAnswer HttpTestClient::receive(const QByteArray& method)
{
    // A close ends the wait early, but the condition is checked once more, so an answer that came
    // in full before the close still counts.
    const auto waitFor = [&](const auto& hasCome) {
        return waitUntil([&] { return hasCome() || isClosed(); }) && hasCome();
    };
    resumeReading();
    // If the head never comes whole, the caller gets a default answer.
    if (!waitFor([&] { return m_received.contains("\r\n\r\n"); }))
        return {};

    HttpAnswer answer;
    // The 4 takes in the two line breaks, so the body begins right where the head ends.
    answer.m_head = m_received.first(m_received.indexOf("\r\n\r\n") + 4);
    const QStringList lines = QString(answer.m_head).split("\r\n", Qt::SkipEmptyParts);
    for (const QString& line : lines.sliced(1))
        answer.m_headers.appendWithoutRewrite(line.section(": ", 0, 0), line.section(": ", 1));

    // The answer to HEAD may name a length but has no body, and waiting for one would run into the
    // timeout. A negative length counts as 0.
    const qint64 length = method == "HEAD" ? 0 : std::max<qint64>(answer.m_headers.contentLength(), 0);
    if (!waitFor([&] { return m_received.size() >= answer.m_head.size() + length; }))
        return {};
    // The second word of the status line: "HTTP/1.1 200 OK" gives 200.
    answer.m_status = lines.first().section(' ', 1, 1).toInt();
    answer.m_body = m_received.sliced(answer.m_head.size(), length);
    // Bytes beyond this answer stay, so requests sent back to back can be received one by one.
    m_received.remove(0, answer.m_head.size() + length);
    return answer;
}

void HttpTestClient::stopReading()
{
    m_isReading = false;
    // Qt now buffers at most 16,384 bytes, and the rest backs up towards the server.
    m_socket.setReadBufferSize(16 << 10);
}

void HttpTestClient::resumeReading()
{
    // Gives the old value: if the client was reading already, there is nothing to catch up on.
    if (std::exchange(m_isReading, true))
        return;
    m_socket.setReadBufferSize(0);
    // What was buffered during the pause may not be announced again, so it is fetched by hand.
    m_received += m_socket.readAll();
}

bool HttpTestClient::waitUntilClosed()
{
    // Data held back by a full read buffer could keep the socket from noticing the close.
    resumeReading();
    return waitUntil([&] { return isClosed(); });
}
