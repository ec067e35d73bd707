#include "http_server_core/impl/HttpResponseStreamWriter.h"

#include <QRegularExpression>
#include <QSslSocket>

#include <optional>

namespace http_server_core_impl {

namespace {

// The next portion is read when less than one waits in the socket.
constexpr qint64 PortionSize = 64 << 10;

constexpr qsizetype UsualResponseSize = 900;

constexpr QStringView framingHeaders[] = {u"Content-Length", u"Accept-Ranges", u"Transfer-Encoding",
                                          u"Content-Range"};

// Only the beginning of the first range counts: the answer always runs to the end of the body.
std::optional<qint64> requestedFirstByte(const HttpHeaders& asked, const HttpResponse& response)
{
    if (!response.hasBody() || response.statusCode() != HttpResponseStatusCode::Ok
        || !asked.contains(u"Range"))
        return std::nullopt;
    const QString entityTag = response.headers().headerValue(u"ETag");
    if (asked.contains(u"If-Range") && (entityTag.isEmpty() || asked.headerValue(u"If-Range") != entityTag))
        return std::nullopt;

    static const QRegularExpression range(R"(bytes=(\d+)-)");
    bool isNumber = false;
    const qint64 firstByte = range.match(asked.headerValue(u"Range")).captured(1).toLongLong(&isNumber);
    return isNumber ? std::optional(firstByte) : std::nullopt;
}

// The status and headers that go out, and the bytes of the body that follow them.
struct Framing
{
    Framing(const HttpRequest& request, const HttpResponse& response);

    HttpResponseStatusCode m_status;
    HttpHeaders m_headers;
    qint64 m_firstByte = 0;
    qint64 m_length = 0;
};

Framing::Framing(const HttpRequest& request, const HttpResponse& response)
    : m_status(response.statusCode()),
      m_headers(response.headers())
{
    for (const QStringView name : framingHeaders)
        m_headers.remove(name);

    const qint64 size = response.bodySize();
    const std::optional<qint64> firstByte = requestedFirstByte(request.headers(), response);
    if (!firstByte) {
        m_length = size;
    } else if (*firstByte < size) {
        m_status = HttpResponseStatusCode::PartialContent;
        m_firstByte = *firstByte;
        m_length = size - m_firstByte;
        m_headers.append("Content-Range", QString("bytes %1-%2/%3").arg(m_firstByte).arg(size - 1).arg(size));
    } else {
        m_status = HttpResponseStatusCode::RequestedRangeNotSatisfiable;
    }
    m_headers.append(QStringLiteral("Content-Length"), QString::number(m_length));
    if (!firstByte && response.hasBody() && response.isOctetStream())
        m_headers.append("Accept-Ranges", "bytes");
}

} // namespace

Progress HttpResponseStreamWriter::start(const HttpRequest& request, const HttpResponse& response,
                                         bool mayKeepAlive)
{
    Framing framing(request, response);
    const bool saysClose = response.headers().connection().contains(u"close", Qt::CaseInsensitive);
    m_keepsAlive = mayKeepAlive && !saysClose
                   && request.headers().connection().contains(u"keep-alive", Qt::CaseInsensitive);
    if (!m_keepsAlive && !saysClose)
        framing.m_headers.append("Connection", "close");

    m_response = &response;
    m_position = framing.m_firstByte;
    m_bodyBytesLeft = request.method() == HttpRequestMethod::Head ? 0 : framing.m_length;

    QByteArray head;
    head.reserve(UsualResponseSize);
    head.append(framing.m_status.statusLine()).append("\r\n");
    framing.m_headers.appendTo(&head);
    head.append("\r\n");
    return writeWithNextPortion(std::move(head)) ? Progress::Incomplete : Progress::Failed;
}

Progress HttpResponseStreamWriter::writeMore()
{
    if (m_bodyBytesLeft == 0)
        return unsentBytes() == 0 ? Progress::Complete : Progress::Incomplete;
    return unsentBytes() >= PortionSize || writeWithNextPortion({}) ? Progress::Incomplete : Progress::Failed;
}

bool HttpResponseStreamWriter::writeWithNextPortion(QByteArray bytes)
{
    const qsizetype start = bytes.size();
    const qint64 size = std::min(m_bodyBytesLeft, PortionSize);
    bytes.resize(start + size);
    if (size > 0 && !m_response->readBody(m_position, size, bytes.data() + start))
        return false;
    m_position += size;
    m_bodyBytesLeft -= size;
    return m_socket->write(bytes) == bytes.size();
}

qint64 HttpResponseStreamWriter::unsentBytes() const
{
    const auto* sslSocket = qobject_cast<const QSslSocket*>(m_socket);
    return m_socket->bytesToWrite() + (sslSocket ? sslSocket->encryptedBytesToWrite() : 0);
}

} // namespace http_server_core_impl
