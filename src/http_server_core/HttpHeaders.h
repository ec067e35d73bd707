// Header lines in the order in which they stand on the wire. Names are compared without regard to case, and
// a header that is missing gives a null string.
#pragma once

#include <QList>
#include <QString>

class HttpHeader
{
public:
    HttpHeader() = default;
    HttpHeader(QString name, QString value)
        : m_isNull(false),
          m_name(std::move(name)),
          m_value(std::move(value))
    {
    }

    bool isNull() const { return m_isNull; }
    const QString& name() const { return m_name; }
    const QString& value() const { return m_value; }

    bool hasName(QAnyStringView name) const
    {
        return m_name.size() == name.size()
               && QAnyStringView::compare(m_name, name, Qt::CaseInsensitive) == 0;
    }

    // For logs: the value of a header that carries credentials is left out.
    QString toString() const;

private:
    bool m_isNull = true;
    QString m_name;
    QString m_value;
};

class HttpHeaders
{
public:
    HttpHeaders() = default;
    HttpHeaders(std::initializer_list<HttpHeader> headers) : m_headers(headers) {}

    // Of lines with the same name the last one stays. A line without a colon is logged and left out.
    static HttpHeaders fromByteArray(const QByteArray& bytes);

    const QList<HttpHeader>& all() const { return m_headers; }
    bool contains(QAnyStringView name) const { return find(name) != nullptr; }
    QString headerValue(QAnyStringView name) const;

    // Replaces the headers of that name.
    void append(const QString& name, const QString& value);
    // These two keep the headers of the same name.
    void appendWithoutRewrite(const QString& name, const QString& value) { append(HttpHeader(name, value)); }
    void append(HttpHeader header);

    void remove(QAnyStringView name);

    // -1 if it is missing or no number.
    qint64 contentLength() const;
    QString contentType() const { return headerValue(u"Content-Type"); }
    QString contentDisposition() const { return headerValue(u"Content-Disposition"); }
    QString cookie() const { return headerValue(u"Cookie"); }
    QString connection() const { return headerValue(u"Connection"); }

    // The parameter "boundary" of a "multipart/form-data;" type, without its quotes; else null.
    QByteArray multipartBoundary() const;
    bool isMultipart() const { return !multipartBoundary().isNull(); }

    // One line each, without the empty line that ends a block. CR, LF and NUL become blanks, so no text can
    // add a line of its own.
    QByteArray toByteArray() const;
    void appendTo(QByteArray* bytes) const;

    QString toString() const;

private:
    const HttpHeader* find(QAnyStringView name) const;

    QList<HttpHeader> m_headers;
};
