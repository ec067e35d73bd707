/*
 * Collects status, headers and body until the first send, which locks the setters and calls the
 * callback given at construction. The overloads of send set their parts and then end in the plain
 * one. The body is held as bytes or as a device, and readBody hides which of them it is.
 */
#include "http_server_core/HttpResponse.h"

#include "common/Sha1.h"

#include <QDebug>

namespace {

// The tag is a hash of file name and modification time, so it changes with either, and the content
// need not be read.
QString entityTagOf(const QFile& file)
{
    const QDateTime modified = file.fileTime(QFile::FileModificationTime);
    return Sha1::hash((file.fileName() + modified.toString(u"yyyy-MM-ddTHH:mm:ss.zzz")).toUtf8()).toHex();
}

} // namespace

HttpResponse::HttpResponse(std::function<void()> onSent) : m_onSent(std::move(onSent))
{
    m_headers.append(QStringLiteral("Connection"), QStringLiteral("keep-alive"));
}

void HttpResponse::setStatusCode(HttpResponseStatusCode statusCode)
{
    if (!m_isSent)
        m_statusCode = statusCode;
}

void HttpResponse::setContentType(const QString& type)
{
    if (!m_isSent)
        m_headers.append(QStringLiteral("Content-Type"), type);
}

void HttpResponse::addCookie(const HttpCookie& cookie)
{
    if (!m_isSent)
        m_headers.appendWithoutRewrite(QStringLiteral("Set-Cookie"), cookie.toString());
}

void HttpResponse::setMessageBody(const QByteArray& bytes)
{
    if (m_isSent)
        return;
    cleanupMessageBody();
    m_bytes = bytes;
}

void HttpResponse::setMessageBody(std::shared_ptr<QIODevice> device)
{
    if (m_isSent)
        return;
    // The old body goes first, so a device that is null or closed leaves the response with no body
    // at all.
    cleanupMessageBody();
    if (device && device->isOpen())
        m_device = std::move(device);
    else
        qCritical() << "Failed to set QIODevice for Read/Write";
}

void HttpResponse::cleanupMessageBody()
{
    if (m_isSent)
        return;
    m_bytes.reset();
    m_device.reset();
}

// The range must lie within bodySize, and there must be a body: the branch for bytes checks
// neither. A device is moved to the position on each call, so calls need not come in order.
bool HttpResponse::readBody(qint64 position, qint64 size, char* target) const
{
    if (m_device)
        return m_device->seek(position) && m_device->read(target, size) == size;
    std::ranges::copy(QByteArrayView(*m_bytes).sliced(position, size), target);
    return true;
}

void HttpResponse::send()
{
    // The flag is set before the callback runs, so a send from inside the callback does nothing.
    // It is set even if there is no callback.
    if (!std::exchange(m_isSent, true) && m_onSent)
        m_onSent();
}

void HttpResponse::send(HttpResponseStatusCode statusCode)
{
    setStatusCode(statusCode);
    send();
}

void HttpResponse::send(const QByteArray& body)
{
    setMessageBody(body);
    send();
}

void HttpResponse::send(HttpResponseStatusCode statusCode, const QByteArray& body)
{
    setStatusCode(statusCode);
    send(body);
}

void HttpResponse::send(std::unique_ptr<QFile> file)
{
    if (m_isSent || !file)
        return;
    // The content type must be set before this call to count here. The tag is taken while the file
    // is still owned, as the next step moves it away.
    if (file->isOpen() && isOctetStream())
        m_headers.append("ETag", entityTagOf(*file));
    setMessageBody(std::move(file));
    send();
}

void HttpResponse::redirect(const QString& url, HttpResponseStatusCode statusCode)
{
    if (m_isSent)
        return;
    m_headers.append("Location", url);
    // Found stays 302, while NotFound would become 303.
    send(statusCode.isRedirection() ? statusCode : HttpResponseStatusCode::SeeOther);
}

QString HttpResponse::toString() const
{
    const QString body = hasBody() ? "m_body.length()=" + QString::number(bodySize()) : "m_body=nullptr";
    return QString("HttpResponse[m_statusCode=%1, m_headers=%2, %3]")
        .arg(m_statusCode.toString(), m_headers.toString(), body);
}
