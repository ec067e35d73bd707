// Cookies, as a request brings them and as a response sets them.
#pragma once

#include <QDateTime>
#include <QList>

class HttpCookie
{
public:
    HttpCookie() = default;
    HttpCookie(const QString& name, const QString& value) : m_isNull(false), m_name(name), m_value(value) {}

    bool isNull() const { return m_isNull; }
    const QString& name() const { return m_name; }
    const QString& value() const { return m_value; }

    bool isSecure() const { return m_isSecure; }
    bool isHttpOnly() const { return m_isHttpOnly; }
    qint64 maxAge() const { return m_maxAgeSeconds; }
    const QString& path() const { return m_path; }
    const QString& domain() const { return m_domain; }
    const QString& sameSite() const { return m_sameSite; }
    const QDateTime& expires() const { return m_expires; }

    void setSecure(bool isSecure) { m_isSecure = isSecure; }
    void setHttpOnly(bool isHttpOnly) { m_isHttpOnly = isHttpOnly; }
    void setMaxAge(qint64 seconds) { m_maxAgeSeconds = seconds; } // 0 for none
    void setPath(const QString& path) { m_path = path; }
    void setDomain(const QString& domain) { m_domain = domain; }
    void setSameSite(const QString& sameSite) { m_sameSite = sameSite; }
    // It is written as it stands and called GMT: pass a time in UTC.
    void setExpires(const QDateTime& expires) { m_expires = expires; }

    // The value of a "Set-Cookie" header.
    QString toString() const;

private:
    bool m_isNull = true;
    bool m_isSecure = false;
    bool m_isHttpOnly = false;
    qint64 m_maxAgeSeconds = 0;
    QString m_name;
    QString m_value;
    QString m_path;
    QString m_domain;
    QString m_sameSite;
    QDateTime m_expires;
};

class HttpCookieList : public QList<HttpCookie>
{
public:
    // From the value of a "Cookie" header. A piece without exactly one "=" is left out.
    static HttpCookieList fromHeaderValue(QStringView value);

    // The first of exactly that name, or a null cookie.
    HttpCookie findHttpCookieByName(QAnyStringView name) const;

    QString toString() const;
};
