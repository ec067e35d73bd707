#include "server/TarnelServer.h"

#include "client_server_protocol/messages/Connection.h"
#include "network/TcpConnectionPool.h"
#include "network/TcpListener.h"
#include "server/IntercomSummaryManager.h"
#include "server/PresenceStatusManager.h"
#include "server/SslCertificateManager.h"
#include "server/UserSessionPool.h"
#include "server/impl/CanUsersChangePasswordChangeWatcher.h"
#include "server/impl/EngineEventHandler.h"
#include "server/impl/UserSessionInfoWatcher.h"
#include "server/impl/UserSessionPreserver.h"
#include "server/impl/UsersIntercomPermissionsChangeWatcher.h"

#include <QDateTime>

TarnelServer::TarnelServer(const TarnelServerConfig& config, Engine* engine, QObject* parent)
    : QObject(parent),
      m_config(config),
      m_startedUtcMillis(QDateTime::currentMSecsSinceEpoch()),
      m_engine(engine),
      m_tcpConnectionPool(std::make_unique<TcpConnectionPool>())
{
    // Each of these connects to the pools or the engine, so this is the order in which they hear of a change,
    // and in which their events reach a client.
    m_userSessionPool = std::make_unique<UserSessionPool>(this);
    m_presenceStatusManager = new PresenceStatusManager(this);
    m_intercomSummaryManager = new IntercomSummaryManager(this);
    m_sslCertificateManager =
        new SslCertificateManager(config.m_sslArgs, config.m_delays.certificateCheckMs, engine, this);
    new UserSessionInfoWatcher(this);
    new UserSessionPreserver(this);
    new EngineEventHandler(this);
    new UsersIntercomPermissionsChangeWatcher(this);
    new CanUsersChangePasswordChangeWatcher(this);

    connect(tcpConnectionPool(), &TcpConnectionPool::networkMessage, this, &TarnelServer::networkMessage);
    connect(userSessionPool(), &UserSessionPool::userSessionUdpCryptKeyChanged, this,
            &TarnelServer::sendUdpCryptKey);
    connect(m_sslCertificateManager, &SslCertificateManager::changed, this,
            &TarnelServer::restartTcpUdpListeners);
}

TarnelServer::~TarnelServer() = default;

HostPort TarnelServer::currentlyListeningHostPort() const
{
    return m_tcpListener ? m_tcpListener->boundHostPort() : HostPort();
}

void TarnelServer::restartTcpUdpListeners()
{
    const HostPort hostPort = m_tcpListener ? m_tcpListener->boundHostPort() : m_config.m_listenHostPort;
    m_tcpListener.reset(); // frees the port
    m_tcpListener = std::make_unique<TcpListener>(hostPort, m_sslCertificateManager->sslCertificate());

    connect(tcpListener(), &TcpListener::newDataFrameConnection, tcpConnectionPool(),
            &TcpConnectionPool::createConnection);
    connect(tcpListener(), &TcpListener::newHttpConnection, this, &TarnelServer::newHttpConnection);
    connect(tcpListener(), &TcpListener::newWebSocketConnection, this, &TarnelServer::newWebSocketConnection);
}

void TarnelServer::sendUdpCryptKey(UserSession* session)
{
    if (TcpConnection* connection = session->connection())
        connection->sendToClient(client_server_protocol::UdpCryptKeyChangedEvent(session->udpCryptKey()));
}
