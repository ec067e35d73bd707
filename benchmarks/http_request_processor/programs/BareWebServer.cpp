// The least that a web server on Qt can do, as the baseline for the real one. It parses nothing: each request
// gets the same bytes, and the body of a POST goes to all WebSockets, one text for each piece that a NUL
// ends.
//
//     bare-web-server <certificate file> <key file> <the answer>
#include "network/NetworkUtil.h"
#include "network/tls/SslCertificateFactory.h"

#include <QCoreApplication>
#include <QSslSocket>
#include <QTcpServer>
#include <QWebSocket>
#include <QWebSocketServer>

#include <cstdio>

namespace {

class BareWebServer : public QTcpServer
{
public:
    BareWebServer(const SslCertificate& certificate, const QByteArray& answer) : m_answer(answer)
    {
        m_configuration.setLocalCertificate(certificate.certificate());
        m_configuration.setPrivateKey(certificate.privateKey());
        m_configuration.setCaCertificates({});
        connect(&m_handshaker, &QWebSocketServer::newConnection,
                [this] { m_webSockets.append(m_handshaker.nextPendingConnection()); });
    }

private:
    void incomingConnection(qintptr descriptor) override
    {
        auto* socket = new QSslSocket(this);
        socket->setSocketDescriptor(descriptor);
        socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        socket->setSslConfiguration(m_configuration);
        connect(socket, &QSslSocket::readyRead, this, [this, socket] { answer(socket); });
        socket->startServerEncryption();
    }

    void answer(QSslSocket* socket)
    {
        if (socket->peek(11) == "GET /events") {
            socket->disconnect(this);
            return m_handshaker.handleConnection(socket);
        }
        const QByteArray request = socket->readAll();
        if (request.startsWith("POST"))
            sendToAll(QString::fromUtf8(request.sliced(request.indexOf("\r\n\r\n") + 4))
                          .split(QChar(0), Qt::SkipEmptyParts));
        socket->write(m_answer);
        socket->flush();
    }

    void sendToAll(const QStringList& texts)
    {
        for (QWebSocket* webSocket : std::as_const(m_webSockets)) {
            for (const QString& text : texts)
                webSocket->sendTextMessage(text);
        }
    }

    const QByteArray m_answer;
    QSslConfiguration m_configuration = QSslConfiguration::defaultConfiguration();
    QWebSocketServer m_handshaker{"Bare", QWebSocketServer::SecureMode};
    QList<QWebSocket*> m_webSockets;
};

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_NO_GLIB", "1"); // the quicker of Qt's two event loops
    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    BareWebServer server(SslCertificateFactory::createFromFile(arguments.value(1), arguments.value(2), {}),
                         arguments.value(3).toUtf8());
    server.setListenBacklogSize(int(NetworkUtil::raiseOpenFileLimit()));
    if (!server.listen(QHostAddress::LocalHost))
        return EXIT_FAILURE;

    std::printf("Bare server is waiting for incoming connections, address: 127.0.0.1:%d...\n",
                server.serverPort());
    std::fflush(stdout);
    return QCoreApplication::exec();
}
