// The cookie by which a browser stays logged in: the id of its user session, in hex.
#pragma once

#include <QByteArray>
#include <QLatin1String>

#include <optional>

class HttpRequest;
class HttpResponse;

namespace TarnelUserSessionIdCookie {

inline constexpr QLatin1String Name("TarnelUserSessionId");

// A value that is no hex is logged, by its length only: it may be all but one digit of a valid id.
std::optional<QByteArray> decode(const QByteArray& value);

// The id in the first cookie of that name. Empty if there is none, or it is no hex.
QByteArray getFrom(const HttpRequest& request);

void setTo(HttpResponse* response, const QByteArray& userSessionId);

} // namespace TarnelUserSessionIdCookie
