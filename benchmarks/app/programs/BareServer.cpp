// The least that a TLS server on Qt can do, as the baseline for the real one: on one thread, it sends back
// whatever it receives. Only a new text message or a video frame goes to all clients instead, and the
// confirmation of a frame to none.
//
//     bare-server <certificate file> <key file> [<data file> | --database <file>]
//
// With a data file it moves that instead. A client begins with a number on a line: so many bytes follow,
// which are written to the file and then confirmed with one byte; or, after a 0, he is sent the file.
//
// With a database it stores each request for a new message, and sends it back after the commit that all
// requests of a pass of the event loop share.
#include "client_server_protocol/NetworkMessageType.h"
#include "network/NetworkUtil.h"
#include "network/tls/SslCertificateFactory.h"
#include "serialization/DataFrame.h"
#include "storage/sqlite/SQLiteDatabase.h"
#include "storage/sqlite/SQLiteStatement.h"

#include <QCoreApplication>
#include <QFile>
#include <QSslConfiguration>
#include <QSslSocket>
#include <QTcpServer>
#include <QTimer>
#include <QtEndian>

#include <cstdio>
#include <optional>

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

class FileMover : public QObject
{
public:
    FileMover(QSslSocket* socket, const QString& path) : QObject(socket), m_socket(socket), m_file(path)
    {
        connect(socket, &QSslSocket::readyRead, this, &FileMover::receive);
    }

private:
    static constexpr qint64 PortionSize = 256 * 1024;

    void receive()
    {
        if (!m_file.isOpen()) {
            m_expectedSize = m_socket->readLine().trimmed().toLongLong();
            m_file.open((m_expectedSize > 0 ? QFile::WriteOnly : QFile::ReadOnly) | QFile::Unbuffered);
        }
        if (m_expectedSize == 0) {
            connect(m_socket, &QSslSocket::encryptedBytesWritten, this, &FileMover::send);
            return send();
        }
        m_file.write(m_socket->readAll());
        if (m_file.pos() == m_expectedSize)
            m_socket->write("!");
    }

    void send()
    {
        if (m_socket->bytesToWrite() + m_socket->encryptedBytesToWrite() < PortionSize)
            m_socket->write(m_file.read(PortionSize));
    }

    QSslSocket* const m_socket;
    QFile m_file;
    qint64 m_expectedSize = 0;
};

class GroupCommitter
{
public:
    explicit GroupCommitter(const QString& path) : m_database(path)
    {
        m_timer.setSingleShot(true);
        m_timer.callOnTimeout([this] { commitAndAnswer(); });
    }

    void store(QSslSocket* sender, qint64 clientIndex, const QByteArray& bytes)
    {
        if (m_waiting.isEmpty()) {
            m_database.exec("BEGIN");
            m_timer.start(0);
        }
        m_insert.bind(1, clientIndex);
        m_insert.bind(2, bytes);
        m_insert.exec();
        m_insert.reset();
        m_waiting.append({sender, bytes});
    }

private:
    void commitAndAnswer()
    {
        m_database.exec("COMMIT");
        for (const auto& [sender, bytes] : std::exchange(m_waiting, {})) {
            sender->write(bytes);
            sender->flush();
        }
    }

    SQLiteDatabase m_database;
    SQLiteStatement m_insert{
        "INSERT INTO TEXT_MESSAGE VALUES (NULL, ?1 + 1, ?1 / 2 + 2, 0, 0, 0, ?2, NULL, 0, 0)", &m_database};
    QList<std::pair<QSslSocket*, QByteArray>> m_waiting;
    QTimer m_timer;
};

class BareServer : public QTcpServer
{
public:
    BareServer(const SslCertificate& certificate, const QStringList& options)
    {
        if (options.value(0) == "--database")
            m_committer.emplace(options.value(1));
        else
            m_dataPath = options.value(0);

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
        if (m_dataPath.isEmpty())
            connect(socket, &QSslSocket::readyRead, [this, socket] { answer(socket); });
        else
            new FileMover(socket, m_dataPath);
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
        if (code == Type::CreateTextMessageRequest && m_committer)
            return m_committer->store(sender, m_sockets.indexOf(sender), bytes);
        for (QSslSocket* receiver : isForAll(code) ? m_sockets : QList{sender}) {
            receiver->write(bytes);
            receiver->flush();
        }
    }

    QString m_dataPath;
    std::optional<GroupCommitter> m_committer;
    QSslConfiguration m_configuration = QSslConfiguration::defaultConfiguration();
    QList<QSslSocket*> m_sockets;
};

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_NO_GLIB", "1"); // the quicker of Qt's two event loops
    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    BareServer server(SslCertificateFactory::createFromFile(arguments.value(1), arguments.value(2), {}),
                      arguments.mid(3));
    server.setListenBacklogSize(int(NetworkUtil::raiseOpenFileLimit()));
    if (!server.listen(QHostAddress::LocalHost))
        return EXIT_FAILURE;

    std::printf("Bare server is waiting for incoming connections, address: 127.0.0.1:%d...\n",
                server.serverPort());
    std::fflush(stdout);
    return QCoreApplication::exec();
}
