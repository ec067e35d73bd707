// The port of an HTTP server that shares it with nobody: plain, or with TLS if it has a certificate.
#pragma once

#include <QSslCertificate>
#include <QSslKey>
#include <QSslSocket>
#include <QTcpServer>

namespace http_server_core_impl {

class TcpListener : public QTcpServer
{
    Q_OBJECT

public:
    TcpListener(const QSslCertificate& certificate, const QSslKey& privateKey);

    [[nodiscard]] bool listenAt(const QString& host, quint16 port);

signals:
    // With TLS, once the handshake is through. The receiver gives the socket a new parent.
    void connectionReady(QTcpSocket* socket);

protected:
    void incomingConnection(qintptr socketDescriptor) override;

private:
    void startEncryption(QSslSocket* socket);

    const QSslCertificate m_certificate;
    const QSslKey m_privateKey;
};

} // namespace http_server_core_impl
