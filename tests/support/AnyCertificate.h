#pragma once

#include <QSslConfiguration>

// For a client of a test, which takes whatever the server presents and so need not load the roots.
inline QSslConfiguration acceptingAnyCertificate()
{
    QSslConfiguration configuration = QSslConfiguration::defaultConfiguration();
    configuration.setPeerVerifyMode(QSslSocket::VerifyNone);
    configuration.setCaCertificates({});
    return configuration;
}
