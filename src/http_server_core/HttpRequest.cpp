/*
 * Turns the parts of a parsed request line and its headers into an immutable request. The
 * constructor cuts the target at its question marks and derives query and cookies once, so later
 * reads only look things up. The body starts empty and is filled elsewhere.
 */
#include "http_server_core/HttpRequest.h"

#include <QTcpSocket>

namespace {

constexpr const char* clientAddressHeaders[] = {"X-Client-IP",    "CF-Connecting-IP", "Fastly-Client-Ip",
                                                "True-Client-Ip", "X-Real-IP",        "X-Cluster-Client-IP"};

// What stands between the first "?" and a second one.
QStringView queryOf(QStringView target)
{
    // "/a?b=1?c=2" gives "b=1". With no second mark indexOf returns -1, and left(-1) keeps the
    // whole rest.
    const qsizetype mark = target.indexOf(u'?');
    if (mark < 0)
        return {};
    const QStringView rest = target.sliced(mark + 1);
    return rest.left(rest.indexOf(u'?'));
}

} // namespace

// Members are initialised in the order of their declaration, so m_headers has to stay declared
// before m_cookies, which is parsed from it.
HttpRequest::HttpRequest(QTcpSocket* socket, HttpRequestMethod method, const QString& target,
                         HttpHeaders headers, std::shared_ptr<SpoolMemory> memory)
    : m_socket(socket),
      m_method(method),
      m_originalUrl(target),
      m_path(target.left(target.indexOf(u'?'))),
      m_query(HttpRequestParams::fromQuery(queryOf(target))),
      m_headers(std::move(headers)),
      m_cookies(HttpCookieList::fromHeaderValue(m_headers.cookie())),
      m_body(std::move(memory))
{
}

QString HttpRequest::clientIP() const
{
    for (const char* name : clientAddressHeaders) {
        if (m_headers.contains(name))
            return QHostAddress(m_headers.headerValue(name)).toString();
    }
    if (const QString chain = m_headers.headerValue(u"X-Forwarded-For"); !chain.isEmpty())
        return QHostAddress(chain.section(u',', 0, 0).trimmed()).toString();
    return m_socket->peerAddress().toString();
}

// Empty segments are not counted: in "/a//5" the 5 has index 1. An index outside the list yields
// an empty view, which fails to convert.
bool HttpRequest::requestPathSegmentAsInt64(int index, qint64* number) const
{
    bool isNumber = false;
    const qint64 value =
        QStringView(m_path).split(u'/', Qt::SkipEmptyParts).value(index).toLongLong(&isNumber);
    if (isNumber)
        *number = value;
    return isNumber;
}

QString HttpRequest::toString() const
{
    HttpCookieList cookieNames;
    for (const HttpCookie& one : m_cookies)
        cookieNames.emplaceBack(one.name(), "***");
    // One arg call with all texts fills the places in a single pass. Chained calls would take a
    // "%20" inside the URL for a place to fill.
    return QString("HttpRequest[m_tcpSocket=%1, m_method=%2, m_path=%3, m_originalUrl=%4, m_headers=%5, "
                   "m_query=%6, m_cookies=%7, m_body=]")
        .arg(QString::number(quintptr(m_socket), 16), m_method.name(), m_path, m_originalUrl,
             m_headers.toString(), m_query.toString(), cookieNames.toString());
}
