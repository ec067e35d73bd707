/*
 * Connects three signals of a socket to functions that only print.
 */
#include "network/impl/SslSocketLogger.h"

#include <QSslPreSharedKeyAuthenticator>
#include <QSslSocket>

namespace {

void onPeerVerifyError(const QSslError& error)
{
    qDebug() << error;
}

void onSslErrors(const QList<QSslError>& errors)
{
    for (const QSslError& error : errors)
        qDebug() << error;
}

void onPreSharedKeyAuthenticationRequired()
{
    qDebug() << "onPreSharedKeyAuthenticationRequired";
}

} // namespace

void SslSocketLogger::attachTo(QSslSocket* socket)
{
    // Without a context object the functions run directly in the thread that emits the signal, and
    // the connections last as long as the socket.
    QObject::connect(socket, &QSslSocket::peerVerifyError, onPeerVerifyError);
    QObject::connect(socket, &QSslSocket::sslErrors, onSslErrors);
    QObject::connect(socket, &QSslSocket::preSharedKeyAuthenticationRequired,
                     onPreSharedKeyAuthenticationRequired);
}
