#include "network/TcpListener.h"

#include "network/NetworkUtil.h"
#include "network/impl/OpenSslCertificateGenerator.h"
#include "network/impl/TcpSocketProtocolResolver.h"
#include "network/impl/TcpSocketWorkerThreadPool.h"
#include "network/impl/TlsRecordLimit.h"

#include <QTimer>

#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr int CannotListenExitStatus = -1;

// After a restart all clients come back at once. The system cuts this down to its own limit.
constexpr int ListenBacklogSize = 65'535;

// No client gets the last descriptors: the database, the log and the attachments need some too.
constexpr qint64 ReservedDescriptorCount = 64;

// The system draws ports until one suits the caller. The last of so many is kept in any case: whoever cannot
// use it will say why.
constexpr int MaxPortDraws = 100;

constexpr int MaxAcceptsPerPass = 256;
constexpr int AcceptRetryMs = 100;
constexpr int ComplaintIntervalMs = 10'000;

QSslConfiguration serverConfiguration(const SslCertificate& certificate)
{
    QSslConfiguration configuration = QSslConfiguration::defaultConfiguration();
    configuration.setLocalCertificateChain(certificate.chain());
    configuration.setPrivateKey(OpenSslCertificateGenerator::sharedAmongHandshakes(certificate.privateKey()));

    // A server that asks for a certificate makes browsers that have some ask their user for a choice.
    configuration.setPeerVerifyMode(QSslSocket::VerifyNone);

    // Nobody is verified, and Qt would build a store of all authorities for each client.
    configuration.setCaCertificates({});
    return configuration;
}

} // namespace

TcpListener::TcpListener(const HostPort& hostPort, const SslCertificate& certificate,
                         const PortCheck& isSuitable)
    : m_sslConfiguration(serverConfiguration(certificate)),
      m_openFileLimit(NetworkUtil::raiseOpenFileLimit())
{
    TlsRecordLimit::install();
    qDebug().noquote() << "Preparing TcpListener, address: " + hostPort.toHostPortString() + "...";

    const QHostAddress address = NetworkUtil::listenAddress(hostPort.m_host);
    m_server.setListenBacklogSize(ListenBacklogSize);
    if (address.isNull() || !listen(address, hostPort.m_port, isSuitable)) {
        qCritical().noquote() << "Error in TcpListener, address: " + hostPort.toHostPortString() + ", error: "
                                     + (address.isNull() ? "The host is not an IP address"
                                                         : m_server.errorString());
        std::exit(CannotListenExitStatus);
    }
    m_threads = std::make_unique<TcpSocketWorkerThreadPool>("TcpHandshakeThread");

    // Qt's own accepting cannot be used: without a free descriptor it either spins or stops for good.
    m_server.pauseAccepting();
    m_acceptNotifier.setSocket(m_server.socketDescriptor());
    m_acceptNotifier.setEnabled(true);
    connect(&m_acceptNotifier, &QSocketNotifier::activated, this, &TcpListener::acceptConnections);

    qDebug().noquote() << "TcpListener is waiting for incoming connections, address: "
                              + boundHostPort().toHostPortString() + "...";
}

TcpListener::~TcpListener() = default;

void TcpListener::setCertificate(const SslCertificate& certificate)
{
    m_sslConfiguration = serverConfiguration(certificate);
}

bool TcpListener::listen(const QHostAddress& address, quint16 port, const PortCheck& isSuitable)
{
    for (int draws = 1; m_server.listen(address, port); ++draws) {
        if (port != 0 || !isSuitable || isSuitable(boundHostPort()) || draws == MaxPortDraws)
            return true;
        m_server.close();
    }
    return false;
}

HostPort TcpListener::boundHostPort() const
{
    return HostPort(serverAddress().toString(), serverPort());
}

void TcpListener::acceptConnections()
{
    for (int i = 0; i < MaxAcceptsPerPass; ++i) {
        const int descriptor = accept4(int(m_server.socketDescriptor()), nullptr, nullptr, SOCK_CLOEXEC);
        if (descriptor >= 0) {
            incomingConnection(descriptor);
            continue;
        }
        if (errno != EAGAIN && errno != ECONNABORTED) {
            complainOfRefusal(qt_error_string(errno));
            m_acceptNotifier.setEnabled(false);
            QTimer::singleShot(AcceptRetryMs, this, [this] { m_acceptNotifier.setEnabled(true); });
        }
        return;
    }
}

void TcpListener::incomingConnection(int socketDescriptor)
{
    // A new descriptor is the lowest free one, so its number says how many are in use.
    if (socketDescriptor >= m_openFileLimit - ReservedDescriptorCount) {
        close(socketDescriptor);
        return complainOfRefusal(qt_error_string(EMFILE));
    }

    TcpSocketWorkerThread* thread = m_threads->nextThread();
    const auto handOver = [this, thread](Protocol protocol, std::unique_ptr<QSslSocket> socket) {
        // A task must be copyable. If it never runs, it still closes the socket.
        const auto parcel = std::make_shared<std::unique_ptr<QSslSocket>>(std::move(socket));
        thread->mainMailbox()->post([this, protocol, parcel] { offer(protocol, std::move(*parcel)); });
    };
    new TcpSocketProtocolResolver(socketDescriptor, thread, m_sslConfiguration, m_recognitionTimeoutMs,
                                  handOver);
}

void TcpListener::offer(Protocol protocol, std::unique_ptr<QSslSocket> socket)
{
    QObject parentOfUntaken;
    QSslSocket* offered = socket.release();
    offered->moveToThread(thread());
    offered->setParent(&parentOfUntaken);

    if (protocol == Protocol::DataFrame)
        return emit newDataFrameConnection(offered);

    offered->setReadBufferSize(0);
    if (protocol == Protocol::Http)
        emit newHttpConnection(offered);
    else
        emit newWebSocketConnection(offered);
}

void TcpListener::complainOfRefusal(const QString& reason)
{
    if (!m_nextComplaint.hasExpired())
        return;
    m_nextComplaint.setRemainingTime(ComplaintIntervalMs);
    qCritical() << "TcpListener cannot accept connections:" << reason;
}
