#include "http_server_core/HttpCookie.h"

#include "common/LogText.h"
#include "http_server_core/impl/Pairs.h"

#include <QLocale>

QString HttpCookie::toString() const
{
    if (m_isNull)
        return {};

    QString text;
    text.reserve(128);
    const auto add = [&](QStringView name, const QString& value) {
        text.append(name).append(u'=').append(value).append(u';');
    };
    add(m_name, m_value);
    if (!m_path.isEmpty())
        add(u"Path", m_path);
    if (m_expires.isValid()) {
        const QLocale english(QLocale::English, QLocale::UnitedKingdom);
        add(u"Expires", english.toString(m_expires, u"ddd, dd MMM yyyy hh:mm:ss") + " GMT");
    }
    if (!m_domain.isEmpty())
        add(u"Domain", m_domain);
    if (m_maxAgeSeconds != 0)
        add(u"Max-Age", QString::number(m_maxAgeSeconds));
    if (m_isSecure)
        text += u"Secure;";
    if (m_isHttpOnly)
        text += u"HttpOnly;";
    if (!m_sameSite.isEmpty())
        add(u"SameSite", m_sameSite);
    return text;
}

HttpCookieList HttpCookieList::fromHeaderValue(QStringView value)
{
    HttpCookieList cookies;
    http_server_core_impl::forEachPair(value, u';', [&](QStringView name, QStringView content) {
        cookies.emplaceBack(name.trimmed().toString(), content.trimmed().toString());
    });
    return cookies;
}

HttpCookie HttpCookieList::findHttpCookieByName(QAnyStringView name) const
{
    const auto found =
        std::find_if(begin(), end(), [&](const HttpCookie& one) { return one.name() == name; });
    return found == end() ? HttpCookie() : *found;
}

QString HttpCookieList::toString() const
{
    return "HttpCookieList[" + logTextOfElements(*this) + "]";
}
