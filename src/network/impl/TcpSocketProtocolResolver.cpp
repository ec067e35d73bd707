#include "network/impl/TcpSocketProtocolResolver.h"

#include "common/IpV4Address.h"
#include "network/impl/EndOfTls.h"
#include "network/impl/SslSocketLogger.h"
#include "network/impl/TcpSocketWorkerThread.h"

#include <QSslKey>
#include <QSslSocket>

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
    SslSocketLogger::attachTo(m_socket.get());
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
