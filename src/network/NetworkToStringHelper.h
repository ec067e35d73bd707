// Qt's network enumerations and objects as short texts for log lines and error texts. No password shows in
// them.
#pragma once

#include <QAbstractSocket>
#include <QNetworkInformation>
#include <QNetworkProxy>
#include <QNetworkReply>
#include <QSslError>

namespace NetworkToStringHelper {

// A value that Qt does not declare gives its number; such a reachability gives an empty text.
QString name(QNetworkReply::NetworkError error);
QString name(QAbstractSocket::SocketError error);
QString name(QAbstractSocket::SocketState state);
QString name(QSslError::SslError error);
QString name(QNetworkProxy::ProxyType type);
QString name(QNetworkInformation::Reachability reachability);

QString description(QAbstractSocket::SocketError error);
QString shortName(QAbstractSocket::SocketError error);

// What follows the last "::".
QString toShortEnumValueName(const QString& name);

QString toString(const QAuthenticator* authenticator);
QString toString(const QSslPreSharedKeyAuthenticator* authenticator);
QString toString(const QUrl& url);
QString toString(const QSslError& error);
QString toString(const QList<QSslError>& errors);
QString toString(const QNetworkProxy& proxy);
QString toString(const QNetworkRequest& request);
QString toString(const QNetworkReply* reply);

QString toNetworkErrorString(const QNetworkReply* reply);
QString toNetworkErrorString(const QString& prefix, const QNetworkReply* reply);

} // namespace NetworkToStringHelper
