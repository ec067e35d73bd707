#include "server_control/TarnelServerControlExecutor.h"

#include "network/NetworkUtil.h"
#include "network/tls/CaCertificateLoader.h"

#include <QSslSocket>

namespace {

constexpr qint64 ReadBufferSize = 64 * 1024;

} // namespace

TarnelServerControlExecutor::TarnelServerControlExecutor(const HostPort& controlServer,
                                                         const ControlConnectionDelays& delays,
                                                         QObject* parent)
    : QObject(parent),
      m_controlServer(controlServer)
{
    m_attemptTimer.setSingleShot(true);
    m_attemptTimer.setInterval(delays.attemptMs);
    connect(&m_attemptTimer, &QTimer::timeout, this, [this] { onFailure("No answer in time"); });

    m_retryTimer.setSingleShot(true);
    m_retryTimer.setInterval(delays.retryMs);
    connect(&m_retryTimer, &QTimer::timeout, this, &TarnelServerControlExecutor::connectToControlServer);
}

// A socket that closes says so, and the timers are gone by then.
TarnelServerControlExecutor::~TarnelServerControlExecutor()
{
    if (m_socket)
        m_socket->disconnect(this);
}

void TarnelServerControlExecutor::start()
{
    qWarning().noquote() << "Control server commands are not supported:"
                         << m_controlServer.toHostPortString();
    CaCertificateLoader::afterLoading(this, [this] { connectToControlServer(); });
}

void TarnelServerControlExecutor::connectToControlServer()
{
    m_socket = new QSslSocket(this);
    m_socket->setReadBufferSize(ReadBufferSize);
    connect(m_socket, &QSslSocket::encrypted, this, &TarnelServerControlExecutor::onConnected);
    connect(m_socket, &QSslSocket::readyRead, this, [this] { m_socket->readAll(); });
    connect(m_socket, &QSslSocket::errorOccurred, this, [this] { onFailure(m_socket->errorString()); });
    connect(m_socket, &QSslSocket::disconnected, this, [this] { onFailure("The connection was closed"); });

    m_attemptTimer.start();
    m_socket->connectToHostEncrypted(NetworkUtil::withoutBrackets(m_controlServer.m_host),
                                     m_controlServer.m_port);
}

void TarnelServerControlExecutor::onConnected()
{
    m_attemptTimer.stop();
    m_state = State::Connected;
    m_socket->setSocketOption(QAbstractSocket::KeepAliveOption, true); // nothing else would show a dead peer
    qInfo().noquote() << "Connected to the control server" << m_controlServer.toHostPortString();
}

// One warning for a whole run of failures.
void TarnelServerControlExecutor::onFailure(const QString& reason)
{
    const QString where = m_controlServer.toHostPortString() + ':';
    if (m_state == State::Connected)
        qWarning().noquote() << "Lost the connection to the control server" << where << reason;
    else if (m_state == State::Starting)
        qWarning().noquote() << "Cannot connect to the control server" << where << reason;
    m_state = State::Failing;

    m_socket->disconnect(this);
    std::exchange(m_socket, nullptr)->deleteLater();
    m_attemptTimer.stop();
    m_retryTimer.start();
}
