#include "http_server_core/HttpHeaders.h"

#include "common/LogText.h"

#include <QDebug>
#include <QStringEncoder>

namespace {

constexpr int UsualHeaderCount = 10;

char* writeWithinOneLine(char* out, const QString& text)
{
    char* const end =
        QStringEncoder(QStringEncoder::Utf8, QStringEncoder::Flag::Stateless).appendToBuffer(out, text);
    std::replace_if(
        out, end, [](char byte) { return byte == '\r' || byte == '\n' || byte == '\0'; }, ' ');
    return end;
}

} // namespace

bool HttpHeader::hasName(QAnyStringView name) const
{
    return m_name.size() == name.size() && QAnyStringView::compare(m_name, name, Qt::CaseInsensitive) == 0;
}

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
    const qsizetype equals = type.indexOf(u'=');
    if (equals < 0 || !type.startsWith(u"multipart/form-data;", Qt::CaseInsensitive))
        return {};

    QStringView boundary = QStringView(type).sliced(equals + 1);
    if (boundary.size() >= 2 && boundary.startsWith(u'"') && boundary.endsWith(u'"'))
        boundary = boundary.sliced(1).chopped(1);
    return boundary.isEmpty() ? QByteArray("") : boundary.toLatin1();
}

QByteArray HttpHeaders::toByteArray() const
{
    constexpr int MaxBytesPerUnit = 3;
    qsizetype room = 0;
    for (const HttpHeader& header : m_headers)
        room += MaxBytesPerUnit * (header.name().size() + header.value().size()) + 4;

    QByteArray bytes(room, Qt::Uninitialized);
    char* out = bytes.data();
    for (const HttpHeader& header : m_headers) {
        out = std::copy_n(": ", 2, writeWithinOneLine(out, header.name()));
        out = std::copy_n("\r\n", 2, writeWithinOneLine(out, header.value()));
    }
    bytes.truncate(out - bytes.constData());
    return bytes;
}

QString HttpHeaders::toString() const
{
    return "HttpHeaders[" + logTextOfElements(m_headers) + "]";
}
