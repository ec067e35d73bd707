#include "http_request_processor/authentication/TarnelUserSessionIdCookie.h"

#include "common/ByteArrayUtil.h"
#include "http_server_core/HttpRequest.h"
#include "http_server_core/HttpResponse.h"

#include <QDebug>

namespace TarnelUserSessionIdCookie {

std::optional<QByteArray> decode(const QByteArray& value)
{
    std::optional<QByteArray> userSessionId = ByteArrayUtil::fromSecretHex(value);
    if (!userSessionId)
        qCritical() << "Cannot parse userSessionIdHex:" << value.size() << "characters";
    return userSessionId;
}

QByteArray getFrom(const HttpRequest& request)
{
    return decode(request.cookie(Name).value().toUtf8()).value_or(QByteArray());
}

void setTo(HttpResponse* response, const QByteArray& userSessionId)
{
    HttpCookie cookie(Name, QString::fromLatin1(userSessionId.toHex()));
    cookie.setPath("/api/v1");
    cookie.setSecure(true);
    cookie.setHttpOnly(true);
    cookie.setSameSite("Strict");
    response->addCookie(cookie);
}

} // namespace TarnelUserSessionIdCookie
