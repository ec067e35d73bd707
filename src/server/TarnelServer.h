// The root of the running server. It owns the connections and the sessions, and all that keeps their clients
// informed. It only builds and wires them: each is given what it uses, and none knows this class. It answers
// no request: those leave it as a signal. All of it belongs to the main thread.
#pragma once

#include "server/TarnelServerConfig.h"

#include <QObject>

#include <memory>

class CameraVideoRelay;
class ConnectionSelector;
class Engine;
class IntercomSummaryManager;
class PresenceStatusManager;
class PushNotificationSender;
class QTcpSocket;
class RemoteControlAccessKeeper;
class SslCertificateManager;
class TarnelServerHealthProbe;
class TcpConnection;
class TcpConnectionPool;
class TcpListener;
class ThumbnailMaker;
class UdpDatagramProcessor;
class UserSession;
class UserSessionPool;

namespace client_server_protocol {
class NetworkMessage;
}

class TarnelServer : public QObject
{
    Q_OBJECT

public:
    // The engine must outlive the server. Saved sessions come back at the first pass of the event loop.
    TarnelServer(const TarnelServerConfig& config, Engine* engine, QObject* parent = nullptr);

    // Sessions and connections go unannounced, and saved sessions stay saved.
    ~TarnelServer() override;

    const TarnelServerConfig& config() const { return m_config; }
    Engine* engine() const { return m_engine; }

    TcpConnectionPool* tcpConnectionPool() const { return m_tcpConnectionPool.get(); }
    UserSessionPool* userSessionPool() const { return m_userSessionPool.get(); }
    const ConnectionSelector* connectionSelector() const { return m_connectionSelector.get(); }
    PresenceStatusManager* presenceStatusManager() const { return m_presenceStatusManager; }
    IntercomSummaryManager* intercomSummaryManager() const { return m_intercomSummaryManager; }
    CameraVideoRelay* cameraVideoRelay() const { return m_cameraVideoRelay; }
    RemoteControlAccessKeeper* remoteControlAccessKeeper() const { return m_remoteControlAccessKeeper; }
    PushNotificationSender* pushNotificationSender() const { return m_pushNotificationSender; }
    SslCertificateManager* sslCertificateManager() const { return m_sslCertificateManager; }
    TarnelServerHealthProbe* healthProbe() const { return m_healthProbe; }
    ThumbnailMaker* thumbnailMaker() const { return m_thumbnailMaker; }

    // Both null until restartTcpUdpListeners.
    TcpListener* tcpListener() const { return m_tcpListener.get(); }
    HostPort currentlyListeningHostPort() const;

    // Begins to listen, or goes on with the present certificate.
    void restartTcpUdpListeners();

signals:
    // The message lives as long as the emission.
    void networkMessage(const client_server_protocol::NetworkMessage& message, TcpConnection* connection);

    // A socket that no receiver gives a new parent is closed.
    void newHttpConnection(QTcpSocket* socket);
    void newWebSocketConnection(QTcpSocket* socket);

private:
    void sendUdpCryptKey(UserSession* session);

    const TarnelServerConfig m_config;
    Engine* const m_engine;

    std::unique_ptr<UdpDatagramProcessor> m_udpDatagramProcessor;

    // In this order: a session takes its connections with it.
    std::unique_ptr<TcpConnectionPool> m_tcpConnectionPool;
    std::unique_ptr<UserSessionPool> m_userSessionPool;
    std::unique_ptr<ConnectionSelector> m_connectionSelector;
    std::unique_ptr<TcpListener> m_tcpListener;

    PresenceStatusManager* m_presenceStatusManager = nullptr;
    IntercomSummaryManager* m_intercomSummaryManager = nullptr;
    CameraVideoRelay* m_cameraVideoRelay = nullptr;
    RemoteControlAccessKeeper* m_remoteControlAccessKeeper = nullptr;
    PushNotificationSender* m_pushNotificationSender = nullptr;
    SslCertificateManager* m_sslCertificateManager = nullptr;
    TarnelServerHealthProbe* m_healthProbe = nullptr;
    ThumbnailMaker* m_thumbnailMaker = nullptr;
};
