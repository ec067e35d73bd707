// The least that a TLS server on Qt can do, as the baseline for the real one: on one thread, it sends back
// whatever it receives. Only a new text message or a video frame goes to all clients instead, and the
// confirmation of a frame to none.
//
//     bare-server <certificate file> <key file>
#include "client_server_protocol/NetworkMessageType.h"
#include "network/NetworkUtil.h"
#include "network/tls/SslCertificateFactory.h"
#include "serialization/DataFrame.h"

#include <QCoreApplication>
#include <QSslConfiguration>
#include <QSslSocket>
#include <QTcpServer>
#include <QtEndian>

#include <cstdio>

namespace {

using Type = client_server_protocol::NetworkMessageType;

constexpr qsizetype FrameStartSize = DataFrame::HeaderSize + sizeof(qint16);

// Of the frame with which the bytes begin.
qint16 codeOf(const QByteArray& bytes)
{
    return bytes.size() < FrameStartSize ? 0
                                         : qFromLittleEndian<qint16>(bytes.data() + DataFrame::HeaderSize);
}

qsizetype frameSizeOf(const QByteArray& bytes)
{
    return DataFrame::HeaderSize + qFromLittleEndian<qint32>(bytes.data() + DataFrame::SignatureSize);
}

bool isForAll(qint16 code)
{
    return code == Type::TextMessageCreatedEvent || code == Type::VideoFrameEvent
           || code == Type::SvcVideoFrameEvent;
}

class BareServer : public QTcpServer
{
public:
    explicit BareServer(const SslCertificate& certificate)
    {
        m_configuration.setLocalCertificate(certificate.certificate());
        m_configuration.setPrivateKey(certificate.privateKey());
        m_configuration.setCaCertificates({});
    }

private:
    void incomingConnection(qintptr descriptor) override
    {
        auto* socket = new QSslSocket(this);
        socket->setSocketDescriptor(descriptor);
        socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        socket->setSslConfiguration(m_configuration);
        connect(socket, &QSslSocket::readyRead, [this, socket] { answer(socket); });
        socket->startServerEncryption();
        m_sockets.append(socket);
    }

    void answer(QSslSocket* sender)
    {
        const QByteArray start = sender->peek(FrameStartSize);
        const qint16 code = codeOf(start);
        if (isForAll(code) && sender->bytesAvailable() < frameSizeOf(start))
            return;
        const QByteArray bytes = sender->readAll();
        if (code == Type::SvcVideoFrameEventConfirmationCommand)
            return;
        for (QSslSocket* receiver : isForAll(code) ? m_sockets : QList{sender}) {
            receiver->write(bytes);
            receiver->flush();
        }
    }

    QSslConfiguration m_configuration = QSslConfiguration::defaultConfiguration();
    QList<QSslSocket*> m_sockets;
};

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_NO_GLIB", "1"); // the quicker of Qt's two event loops
    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    BareServer server(SslCertificateFactory::createFromFile(arguments.value(1), arguments.value(2), {}));
    server.setListenBacklogSize(int(NetworkUtil::raiseOpenFileLimit()));
    if (!server.listen(QHostAddress::LocalHost))
        return EXIT_FAILURE;

    std::printf("Bare server is waiting for incoming connections, address: 127.0.0.1:%d...\n",
                server.serverPort());
    std::fflush(stdout);
    return QCoreApplication::exec();
}
