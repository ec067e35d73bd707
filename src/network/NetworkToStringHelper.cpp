#include "network/NetworkToStringHelper.h"

#include "network/NetworkUtil.h"

#include <QMetaEnum>
#include <QSslPreSharedKeyAuthenticator>

namespace {

constexpr char NullPointerText[] = "nullptr";

constexpr const char* proxyTypeNames[] = {"DefaultProxy", "Socks5Proxy",      "NoProxy",
                                          "HttpProxy",    "HttpCachingProxy", "FtpCachingProxy"};

// clang-format off
// By the number of the error, from 0.
constexpr const char* socketErrorDescriptions[] = {
    "The connection was refused by the peer (or timed out).",
    "The remote host closed the connection. Note that the client socket (i.e., this socket) will be "
        "closed after the remote close notification has been sent.",
    "The host address was not found.",
    "The socket operation failed because the application lacked the required privileges.",
    "The local system ran out of resources (e.g., too many sockets).",
    "The socket operation timed out.",
    "The datagram was larger than the operating system's limit (which can be as low as 8192 bytes).",
    "An error occurred with the network (e.g., the network cable was accidentally plugged out).",
    "The address specified to QAbstractSocket::bind() is already in use and was set to be exclusive.",
    "The address specified to QAbstractSocket::bind() does not belong to the host.",
    "The requested socket operation is not supported by the local operating system (e.g., lack of IPv6 "
        "support).",
    "Used by QAbstractSocketEngine only, The last operation attempted has not finished yet (still in "
        "progress in the background).",
    "The socket is using a proxy, and the proxy requires authentication.",
    "The SSL/TLS handshake failed, so the connection was closed (only used in QSslSocket)",
    "Could not contact the proxy server because the connection to that server was denied",
    "The connection to the proxy server was closed unexpectedly (before the connection to the final peer "
        "was established)",
    "The connection to the proxy server timed out or the proxy server stopped responding in the "
        "authentication phase.",
    "The proxy address set with setProxy() (or the application proxy) was not found.",
    "The connection negotiation with the proxy server failed, because the response from the proxy server "
        "could not be understood.",
    "An operation was attempted while the socket was in a state that did not permit it.",
    "The SSL library being used reported an internal error. This is probably the result of a bad "
        "installation or misconfiguration of the library.",
    "Invalid data (certificate, key, cypher, etc.) was provided and its use resulted in an error in the "
        "SSL library.",
    "A temporary error occurred (e.g., operation would block and socket is non-blocking).",
};
// clang-format on

template<size_t Count>
QString textOrNumber(const char* const (&texts)[Count], int value)
{
    return value >= 0 && size_t(value) < Count ? QString(texts[value]) : QString::number(value);
}

template<class Enum>
const char* keyOf(Enum value)
{
    return QMetaEnum::fromType<Enum>().valueToKey(int(value));
}

template<class Enum>
QString nameOrNumber(Enum value, const QString& prefix = {})
{
    const char* key = keyOf(value);
    return key ? prefix + key : QString::number(int(value));
}

} // namespace

namespace NetworkToStringHelper {

QString name(QNetworkReply::NetworkError error)
{
    return nameOrNumber(error);
}

QString name(QAbstractSocket::SocketError error)
{
    return nameOrNumber(error, "QAbstractSocket::");
}

QString name(QAbstractSocket::SocketState state)
{
    return nameOrNumber(state, "QAbstractSocket::");
}

QString name(QSslError::SslError error)
{
    return nameOrNumber(error);
}

QString name(QNetworkProxy::ProxyType type)
{
    return textOrNumber(proxyTypeNames, type);
}

QString name(QNetworkInformation::Reachability reachability)
{
    const char* key = keyOf(reachability);
    return key ? QString("QNetworkInformation::Reachability::") + key : QString();
}

QString description(QAbstractSocket::SocketError error)
{
    if (error == QAbstractSocket::UnknownSocketError)
        return "An unidentified error occurred.";
    return textOrNumber(socketErrorDescriptions, error);
}

QString shortName(QAbstractSocket::SocketError error)
{
    return toShortEnumValueName(name(error));
}

QString toShortEnumValueName(const QString& name)
{
    return name.section("::", -1);
}

QString toString(const QAuthenticator* authenticator)
{
    return authenticator ? "QAuthenticator[]" : NullPointerText;
}

QString toString(const QSslPreSharedKeyAuthenticator* authenticator)
{
    if (!authenticator)
        return NullPointerText;
    return "QSslPreSharedKeyAuthenticator[identity=" + authenticator->identity().toHex() + "]";
}

QString toString(const QUrl& url)
{
    return "QUrl[" + url.toDisplayString() + "]";
}

QString toString(const QSslError& error)
{
    return "QSslError[error=" + name(error.error()) + ", errorString=" + error.errorString() + "]";
}

QString toString(const QList<QSslError>& errors)
{
    QStringList texts;
    for (const QSslError& error : errors)
        texts.append(toString(error));
    return "{" + texts.join(", ") + "}";
}

QString toString(const QNetworkProxy& proxy)
{
    return QString("QNetworkProxy[type=%1, hostName=%2, port=%3, user=%4, password=%5]")
        .arg(name(proxy.type()), proxy.hostName(), QString::number(proxy.port()), proxy.user(),
             proxy.password().isEmpty() ? "" : "******");
}

QString toString(const QNetworkRequest& request)
{
    QString text = "QNetworkRequest[";
    if (NetworkUtil::hasNetworkRequestId(request))
        text += QString("id=%1, ").arg(NetworkUtil::networkRequestId(request));
    return text + "url=" + request.url().toDisplayString() + "]";
}

QString toString(const QNetworkReply* reply)
{
    if (!reply)
        return NullPointerText;
    QString text = "QNetworkReply[request=" + toString(reply->request());
    if (reply->error() != QNetworkReply::NoError)
        text += ", error=" + name(reply->error()) + ", errorString=" + reply->errorString();
    return text + "]";
}

QString toNetworkErrorString(const QNetworkReply* reply)
{
    return toNetworkErrorString({}, reply);
}

QString toNetworkErrorString(const QString& prefix, const QNetworkReply* reply)
{
    if (!reply)
        return NullPointerText;
    QString text = "NETWORK_ERROR: ";
    if (!prefix.isEmpty())
        text += prefix + "; " + reply->errorString() + "; " + name(reply->error()) + "; ";
    return text + toString(reply);
}

} // namespace NetworkToStringHelper
