// The one TCP port of the server. It finds out what each new client speaks, inside TLS or outside, and offers
// its socket on the main thread by one of three signals.
//
// Recognition and TLS handshakes have threads of their own: a crowd that connects at once delays neither the
// main thread nor the clients that are in already. Deleting the listener drops those not yet recognised.
#pragma once

#include "common/HostPort.h"
#include "network/tls/SslCertificate.h"

#include <QDeadlineTimer>
#include <QSocketNotifier>
#include <QSslConfiguration>
#include <QSslSocket>
#include <QTcpServer>

#include <functional>

class TcpSocketWorkerThreadPool;
enum class Protocol;

class TcpListener : public QObject
{
    Q_OBJECT

public:
    // Whether a port that the system has drawn can be used. If not, it draws another.
    using PortCheck = std::function<bool(const HostPort&)>;

    // Ends the process with status -1 if it cannot listen. With a null certificate it refuses TLS.
    TcpListener(const HostPort& hostPort, const SslCertificate& certificate,
                const PortCheck& isSuitable = {});
    ~TcpListener() override;

    // For later connections. The port stays open, so nobody else can take it and no client is refused.
    void setCertificate(const SslCertificate& certificate);

    // With the port that the system has chosen, if 0 was asked for.
    HostPort boundHostPort() const;
    QHostAddress serverAddress() const { return m_server.serverAddress(); }
    quint16 serverPort() const { return m_server.serverPort(); }

    // For how long later clients may take to show their protocol.
    void setRecognitionTimeout(int timeoutMs) { m_recognitionTimeoutMs = timeoutMs; }

signals:
    // A receiver takes the socket by giving it a new parent before it returns; otherwise the socket is
    // closed. The bytes that have arrived are still unread, and no readyRead will announce them.
    void newDataFrameConnection(QSslSocket* socket);
    void newHttpConnection(QTcpSocket* socket);
    void newWebSocketConnection(QTcpSocket* socket);

private:
    bool listen(const QHostAddress& address, quint16 port, const PortCheck& isSuitable);
    void acceptConnections();
    void incomingConnection(int socketDescriptor);
    void offer(Protocol protocol, std::unique_ptr<QSslSocket> socket);
    void complainOfRefusal(const QString& reason);

    QTcpServer m_server;
    QSocketNotifier m_acceptNotifier{QSocketNotifier::Read};
    QSslConfiguration m_sslConfiguration;
    const qint64 m_openFileLimit;
    int m_recognitionTimeoutMs = 10'000;
    QDeadlineTimer m_nextComplaint;
    std::unique_ptr<TcpSocketWorkerThreadPool> m_threads;
};
