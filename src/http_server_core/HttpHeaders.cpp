#include "http_server_core/HttpHeaders.h"

#include "common/LogText.h"

#include <QDebug>
#include <QRegularExpression>

namespace {

constexpr int UsualHeaderCount = 10;

void appendWithinOneLine(QByteArray* bytes, const QString& text)
{
    // Nearly every text is printable ASCII, which is copied as it is checked.
    const qsizetype start = bytes->size();
    bytes->resize(start + text.size());
    char* out = bytes->data() + start;
    bool isPlain = true;
    for (const QChar unit : text) {
        isPlain &= unit >= u' ' && unit <= u'~';
        *out++ = char(unit.unicode());
    }
    if (isPlain)
        return;
    bytes->truncate(start);
    *bytes += text.toUtf8().replace('\r', ' ').replace('\n', ' ').replace('\0', ' ');
}

} // namespace

QString HttpHeader::toString() const
{
    if (m_isNull)
        return "HttpHeader[Null]";
    const bool isSecret = hasName(u"Authorization") || hasName(u"Cookie") || hasName(u"Set-Cookie");
    return "HttpHeader[" + m_name + ": " + (isSecret ? "***" : m_value) + "]";
}

HttpHeaders HttpHeaders::fromByteArray(const QByteArray& bytes)
{
    HttpHeaders headers;
    for (const QString& line : QString::fromUtf8(bytes).split("\r\n", Qt::SkipEmptyParts)) {
        if (const qsizetype colon = line.indexOf(u':'); colon >= 0)
            headers.append(line.first(colon).trimmed(), line.sliced(colon + 1).trimmed());
        else
            qCritical() << "Wrong http header line:" << line;
    }
    return headers;
}

const HttpHeader* HttpHeaders::find(QAnyStringView name) const
{
    for (const HttpHeader& header : m_headers) {
        if (header.hasName(name))
            return &header;
    }
    return nullptr;
}

QString HttpHeaders::headerValue(QAnyStringView name) const
{
    const HttpHeader* header = find(name);
    return header ? header->value() : QString();
}

void HttpHeaders::append(const QString& name, const QString& value)
{
    HttpHeader header(name, value);
    remove(header.name());
    append(std::move(header));
}

void HttpHeaders::append(HttpHeader header)
{
    if (m_headers.isEmpty())
        m_headers.reserve(UsualHeaderCount);
    m_headers.append(std::move(header));
}

void HttpHeaders::remove(QAnyStringView name)
{
    m_headers.removeIf([name](const HttpHeader& header) { return header.hasName(name); });
}

qint64 HttpHeaders::contentLength() const
{
    bool isNumber = false;
    const qint64 length = headerValue(u"Content-Length").toLongLong(&isNumber);
    return isNumber ? length : -1;
}

QByteArray HttpHeaders::multipartBoundary() const
{
    const QString type = contentType();
    if (!type.startsWith(u"multipart/form-data;", Qt::CaseInsensitive))
        return {};

    static const QRegularExpression parameter(R"re(;\s*([^=;\s]+)\s*=\s*(?|"([^"]*)"|([^;]*)))re");
    for (const QRegularExpressionMatch& one : parameter.globalMatch(type)) {
        if (one.capturedView(1).compare(u"boundary", Qt::CaseInsensitive) != 0)
            continue;
        const QStringView boundary = one.capturedView(2).trimmed();
        return boundary.isEmpty() ? QByteArray("") : boundary.toLatin1();
    }
    return {};
}

QByteArray HttpHeaders::toByteArray() const
{
    QByteArray bytes;
    appendTo(&bytes);
    return bytes;
}

void HttpHeaders::appendTo(QByteArray* bytes) const
{
    for (const HttpHeader& header : m_headers) {
        appendWithinOneLine(bytes, header.name());
        bytes->append(": ");
        appendWithinOneLine(bytes, header.value());
        bytes->append("\r\n");
    }
}

QString HttpHeaders::toString() const
{
    return "HttpHeaders[" + logTextOfElements(m_headers) + "]";
}
