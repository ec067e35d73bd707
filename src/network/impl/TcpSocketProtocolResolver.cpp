#include "network/impl/TcpSocketProtocolResolver.h"

#include "common/IpV4Address.h"
#include "network/impl/TcpSocketWorkerThread.h"

#include <QSslKey>
#include <QSslPreSharedKeyAuthenticator>
#include <QSslSocket>

#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr const char* blockedAddresses[] = {"192.0.2.1", "198.51.100.1"};

// Enough to decide, and all that a client of no known protocol can make the server hold.
constexpr qint64 ReadBufferSize = 2 * MaxUndecidedHeaderSize;

bool isBlocked(quint32 address)
{
    return std::any_of(std::begin(blockedAddresses), std::end(blockedAddresses), [&](const char* blocked) {
        return IpV4Address::fromDotSeparatedString(blocked).value() == address;
    });
}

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

// Writes the TLS troubles of a socket to the debug log. It ignores no error and supplies no key.
void logTlsTroubles(QSslSocket* socket)
{
    QObject::connect(socket, &QSslSocket::peerVerifyError, onPeerVerifyError);
    QObject::connect(socket, &QSslSocket::sslErrors, onSslErrors);
    QObject::connect(socket, &QSslSocket::preSharedKeyAuthenticationRequired,
                     onPreSharedKeyAuthenticationRequired);
}

// A TLS session is over after a damaged record or the peer's alert, but QSslSocket stays connected. It then
// hands all further bytes to OpenSSL, which keeps them unread and beyond every limit on buffers. This ends
// such a connection as if the peer had hung up, so what was received in good order can still be read. One who
// has only said good-bye, and sends no more, still gets his answers. The socket has its descriptor.
//
// It goes by alerts: `errorOccurred` also fires for errors that others have left in the thread's OpenSSL
// queue. Only the one of a closed session is certain, and it alone tells of the TlsRecordLimit.
void hangUpWhenTlsEnds(QSslSocket* socket)
{
    // The socket beneath the encryption: it alone tells of bytes that do not decrypt.
    auto* transport = socket->findChild<QTcpSocket*>(QString(), Qt::FindDirectChildrenOnly);
    Q_ASSERT(transport);
    const auto hangUp = [transport] { ::shutdown(int(transport->socketDescriptor()), SHUT_RDWR); };

    // A handshake that fails is ended by the socket itself, once it has told the peer why.
    QObject::connect(socket, &QSslSocket::alertSent, transport, [socket, hangUp](QSsl::AlertLevel level) {
        if (level == QSsl::AlertLevel::Fatal && socket->isEncrypted())
            hangUp();
    });
    const auto hangUpIfMoreComes = [transport, hangUp] {
        QObject::connect(transport, &QTcpSocket::readyRead, transport, hangUp);
    };
    QObject::connect(socket, &QSslSocket::alertReceived, transport, hangUpIfMoreComes,
                     Qt::SingleShotConnection);
    QObject::connect(socket, &QSslSocket::errorOccurred, transport,
                     [hangUpIfMoreComes](QAbstractSocket::SocketError error) {
                         if (error == QAbstractSocket::RemoteHostClosedError)
                             hangUpIfMoreComes();
                     });
}

} // namespace

TcpSocketProtocolResolver::TcpSocketProtocolResolver(int socketDescriptor, TcpSocketWorkerThread* thread,
                                                     const QSslConfiguration& sslConfiguration, int timeoutMs,
                                                     HandOver handOver)
    : m_thread(thread),
      m_sslConfiguration(sslConfiguration),
      m_handOver(std::move(handOver))
{
    m_timer.setSingleShot(true);
    m_timer.setInterval(timeoutMs);
    connect(&m_timer, &GreenTimer::timeout, this, &TcpSocketProtocolResolver::drop);
    m_thread->adopt(this, [this, socketDescriptor] { start(socketDescriptor); });
}

TcpSocketProtocolResolver::~TcpSocketProtocolResolver()
{
    if (m_socket)
        m_socket->disconnect(this);
}

void TcpSocketProtocolResolver::start(int socketDescriptor)
{
    m_socket = std::make_unique<QSslSocket>();
    logTlsTroubles(m_socket.get());
    if (!m_socket->setSocketDescriptor(socketDescriptor)) {
        qCritical() << "Failed to call QSslSocket::setSocketDescriptor(), socket descriptor: "
                    << socketDescriptor;
        close(socketDescriptor);
        return drop();
    }
    if (const quint32 address = m_socket->peerAddress().toIPv4Address(); isBlocked(address)) {
        qDebug() << "Blocked:" << IpV4Address::toDotSeparatedString(address);
        return drop();
    }
    m_socket->setReadBufferSize(ReadBufferSize);
    m_socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    awaitFirstBytes();
}

void TcpSocketProtocolResolver::awaitFirstBytes()
{
    connect(m_socket.get(), &QSslSocket::readyRead, this, &TcpSocketProtocolResolver::tryResolveProtocol);
    connect(m_socket.get(), &QSslSocket::disconnected, this, &TcpSocketProtocolResolver::drop);
    m_timer.start();
}

void TcpSocketProtocolResolver::tryResolveProtocol()
{
    const Protocol protocol = recogniseProtocol(m_socket->peek(m_socket->bytesAvailable()));
    if (protocol == Protocol::Undefined)
        return;

    // The socket is in the middle of reading: it can change neither its mode nor its thread before it is
    // through.
    m_socket->disconnect(this);
    m_timer.stop();
    const auto goOn = [this, protocol] { onResolved(protocol); };

    // Handshakes are made one after another, and a client's time does not run while he waits for his: of a
    // crowd each gets in, where all at once might run out of time.
    if (protocol == Protocol::SslHandshake)
        m_thread->queueSlowTask(goOn);
    else
        m_thread->mailbox()->postFollowUp(goOn);
}

void TcpSocketProtocolResolver::onResolved(Protocol protocol)
{
    const bool isEncrypted = m_socket->mode() != QSslSocket::UnencryptedMode;
    if (protocol == Protocol::Unknown) {
        qCritical() << "Unknown protocol on " << m_socket->peerAddress().toString();
    } else if (protocol == Protocol::DataFrame && !isEncrypted) {
        qCritical() << "DataFrame protocol on non-encrypted socket is not supported "
                    << m_socket->peerAddress().toString();
    } else if (protocol != Protocol::SslHandshake) {
        m_socket->moveToThread(nullptr);
        m_handOver(protocol, std::move(m_socket));
    } else if (isEncrypted) {
        qCritical() << "Trying to initiate SSL-Handshake on already encrypted socket, aborting connection...";
    } else if (m_sslConfiguration.localCertificate().isNull() || m_sslConfiguration.privateKey().isNull()) {
        qCritical() << "Failed to initiate SSL-Handshake, m_certificate or/and m_privateKey are NULLs";
    } else if (m_socket->state() == QAbstractSocket::ConnectedState) {
        return startEncryption();
    }
    drop();
}

void TcpSocketProtocolResolver::startEncryption()
{
    awaitFirstBytes();
    m_socket->setSslConfiguration(m_sslConfiguration);
    hangUpWhenTlsEnds(m_socket.get());
    m_socket->startServerEncryption();
}

void TcpSocketProtocolResolver::drop()
{
    if (m_socket)
        m_socket->disconnect(this);
    deleteLater();
}
