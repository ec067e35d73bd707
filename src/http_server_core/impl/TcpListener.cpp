/*
 * Accepts connections and hands them on through connectionReady. A plain socket goes out within
 * incomingConnection; with a certificate it passes through startEncryption first and goes out once
 * it is encrypted. Until then the listener is its parent, and a socket that disconnects or
 * overruns the deadline is deleted.
 */
#include "http_server_core/impl/TcpListener.h"

#include <QTimer>

namespace http_server_core_impl {

namespace {

constexpr int HandshakeTimeoutMs = 10'000;

} // namespace

TcpListener::TcpListener(const QSslCertificate& certificate, const QSslKey& privateKey)
    : m_certificate(certificate),
      m_privateKey(privateKey)
{
}

bool TcpListener::listenAt(const QString& host, quint16 port)
{
    if (!listen(QHostAddress(host), port)) {
        qCritical().noquote() << QString("Cannot listen at: %1:%2. System Error: %3")
                                     .arg(host, QString::number(port), errorString());
        return false;
    }
    // For port 0 the system picks a free one, so the log takes serverPort() and not the argument.
    qDebug().noquote() << "Starting listening at:" << host + ":" + QString::number(serverPort());
    return true;
}

void TcpListener::incomingConnection(qintptr socketDescriptor)
{
    QSslSocket* sslSocket = m_certificate.isNull() ? nullptr : new QSslSocket(this);
    QTcpSocket* socket = sslSocket ? sslSocket : new QTcpSocket(this);
    if (!socket->setSocketDescriptor(socketDescriptor)) {
        qCritical().noquote() << "Cannot set socket descriptor:" << socket->errorString();
        socket->deleteLater();
    } else if (sslSocket) {
        startEncryption(sslSocket);
    } else {
        emit connectionReady(socket);
    }
}

void TcpListener::startEncryption(QSslSocket* socket)
{
    // A child of the socket, so both go together. Without it a client that connects and stays
    // silent would keep its descriptor.
    auto* deadline = new QTimer(socket);
    deadline->callOnTimeout(socket, &QObject::deleteLater);
    deadline->start(HandshakeTimeoutMs);

    connect(socket, &QSslSocket::disconnected, this, [socket] { socket->deleteLater(); });
    connect(socket, &QSslSocket::peerVerifyError, this,
            [](const QSslError& error) { qDebug() << "SSL Socket peer verify error: " << error; });
    connect(socket, &QSslSocket::sslErrors, this, [](const QList<QSslError>& errors) {
        for (const QSslError& error : errors)
            qDebug() << error;
    });
    connect(socket, &QSslSocket::encrypted, this, [this, socket, deadline] {
        // It must go before the socket is handed on, or it would delete a connection in use.
        delete deadline;
        // Drops the handlers above, so that a later disconnect no longer deletes a socket that the
        // receiver now looks after.
        socket->disconnect(this);
        emit connectionReady(socket);
    });

    socket->setLocalCertificate(m_certificate);
    socket->setPrivateKey(m_privateKey);
    socket->startServerEncryption();
}

} // namespace http_server_core_impl
