#include "server/TarnelServer.h"

#include "client_server_protocol/messages/Connection.h"
#include "directory_sync/DirectoryServerSynchronizer.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "network/TcpConnectionPool.h"
#include "network/TcpListener.h"
#include "network/udp/UdpDatagramProcessor.h"
#include "push_notification_sender/PushNotificationSender.h"
#include "server/SslCertificateManager.h"
#include "server/TarnelServerHealthProbe.h"
#include "server/ThumbnailMaker.h"
#include "server/fan_out/CanUsersChangePasswordChangeWatcher.h"
#include "server/fan_out/EngineEventHandler.h"
#include "server/fan_out/TextMessagePushRule.h"
#include "server/media/CameraVideoRelay.h"
#include "server/media/RemoteControlAccessKeeper.h"
#include "server/media/UdpDatagramProcessorHandler.h"
#include "server/presence/IntercomSummaryManager.h"
#include "server/presence/PresenceStatusManager.h"
#include "server/presence/UsersIntercomPermissionsChangeWatcher.h"
#include "server/sessions/UserSessionInfoWatcher.h"
#include "server/sessions/UserSessionPool.h"
#include "server/sessions/UserSessionPreserver.h"

TarnelServer::TarnelServer(const TarnelServerConfig& config, Engine* engine, QObject* parent)
    : QObject(parent),
      m_config(config),
      m_engine(engine),
      m_udpDatagramProcessor(std::make_unique<UdpDatagramProcessor>()),
      m_tcpConnectionPool(std::make_unique<TcpConnectionPool>(engine->commitQueue(), engine->longWork())),
      m_userSessionPool(std::make_unique<UserSessionPool>(&m_config, engine, tcpConnectionPool())),
      m_connectionSelector(
          std::make_unique<ConnectionSelector>(engine, userSessionPool(), tcpConnectionPool()))
{
    const TcpConnectionPool* connections = tcpConnectionPool();
    UserSessionPool* sessions = userSessionPool();
    const ConnectionSelector* select = connectionSelector();

    engine->textMessageEngine()->readMarkNews()->countListenersBy(
        [select](qint64 roomId) { return select->listenerCount(roomId); });

    m_healthProbe =
        new TarnelServerHealthProbe(engine->databaseFilePathName(), config.m_attachmentsDir, this);
    m_thumbnailMaker = new ThumbnailMaker(engine->userPictureEngine(), this);

    // Each of these connects to the pools or the engine, so this is the order in which they hear of a change,
    // and in which their events reach a client. The relays come first: what a client hears of holds in them
    // already.
    new UdpDatagramProcessorHandler(m_udpDatagramProcessor.get(), sessions, engine, this);
    m_cameraVideoRelay = new CameraVideoRelay(sessions, connections, this);
    m_presenceStatusManager = new PresenceStatusManager(engine, sessions, connections, select, this);
    m_intercomSummaryManager = new IntercomSummaryManager(engine, sessions, select, this);
    m_pushNotificationSender = new PushNotificationSender(config.m_push, engine, this);
    m_sslCertificateManager =
        new SslCertificateManager(config.m_sslArgs, config.m_delays.certificateCheckMs, engine, this);
    new UserSessionInfoWatcher(sessions, connections, select, this);
    new UserSessionPreserver(&m_config, engine, sessions, this);
    new EngineEventHandler(config.m_delays, engine, sessions, select, this);
    new TextMessagePushRule(engine, sessions, m_presenceStatusManager, m_pushNotificationSender, this);
    new UsersIntercomPermissionsChangeWatcher(engine, sessions, this);
    new CanUsersChangePasswordChangeWatcher(engine, this);
    m_remoteControlAccessKeeper = new RemoteControlAccessKeeper(engine, sessions, select, this);
    new DirectoryServerSynchronizer(engine, config.m_caBundlePath, this);

    connect(tcpConnectionPool(), &TcpConnectionPool::networkMessage, this, &TarnelServer::networkMessage);
    connect(userSessionPool(), &UserSessionPool::userSessionUdpCryptKeyChanged, this,
            &TarnelServer::sendUdpCryptKey);
    connect(m_sslCertificateManager, &SslCertificateManager::changed, this,
            &TarnelServer::restartTcpUdpListeners);
}

TarnelServer::~TarnelServer()
{
    m_engine->textMessageEngine()->readMarkNews()->countListenersBy([](qint64) { return 0; });
}

HostPort TarnelServer::currentlyListeningHostPort() const
{
    return m_tcpListener ? m_tcpListener->boundHostPort() : HostPort();
}

void TarnelServer::restartTcpUdpListeners()
{
    const SslCertificate certificate = m_sslCertificateManager->sslCertificate();
    if (m_tcpListener)
        return m_tcpListener->setCertificate(certificate);

    // The system draws a port that is free for TCP, and knows nothing of the relay that needs it too.
    const auto reserveForUdp = [this](const HostPort& drawn) {
        return m_udpDatagramProcessor->tryToReserve(drawn);
    };
    m_tcpListener = std::make_unique<TcpListener>(m_config.m_listenHostPort, certificate, reserveForUdp);

    connect(tcpListener(), &TcpListener::newDataFrameConnection, tcpConnectionPool(),
            &TcpConnectionPool::createConnection);
    connect(tcpListener(), &TcpListener::newHttpConnection, this, &TarnelServer::newHttpConnection);
    connect(tcpListener(), &TcpListener::newWebSocketConnection, this, &TarnelServer::newWebSocketConnection);

    m_udpDatagramProcessor->restartUdpListener(m_tcpListener->boundHostPort());
}

void TarnelServer::sendUdpCryptKey(UserSession* session)
{
    if (TcpConnection* connection = session->connection())
        connection->sendToClient(client_server_protocol::UdpCryptKeyChangedEvent(session->udpCryptKey()));
}
