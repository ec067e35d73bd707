// Who sent a message, and the server that is to act on it. A copy may be kept: the session and the connection
// are looked up afresh each time, as either may have gone meanwhile.
#pragma once

#include "network_message_processor/HandlerServices.h"

#include <QByteArray>
#include <QPointer>

class Engine;
class TarnelServer;
class TcpConnection;
class UserSession;

namespace client_server_protocol {
class NetworkMessage;
}

class RequestContext
{
public:
    // For what is served before login, which knows no user and no session even where the connection has one.
    RequestContext(TarnelServer* server, const HandlerServices& services, TcpConnection* connection);

    // A request made inside this process has no connection, and need not have a session.
    RequestContext(TarnelServer* server, const HandlerServices& services, TcpConnection* connection,
                   qint64 userId, const QByteArray& userSessionId);

    // Names the client for whom such a request is made: he has left when the object is destroyed.
    void setClient(const QObject* client);

    TarnelServer* server() const { return m_server; }
    Engine* engine() const;
    AttachmentFileStorage* attachmentFileStorage() const { return m_services.m_attachmentFileStorage; }
    EmailAddressVerificationDataPool* verificationCodes() const { return m_services.m_verificationCodes; }
    LimitedPlaces* directoryLogins() const { return m_services.m_directoryLogins; }
    LimitedPlaces* verificationMails() const { return m_services.m_verificationMails; }

    // -1 before login.
    qint64 userId() const { return m_userId; }

    // Each is nullptr where there is none. The client is his connection, if he has one.
    UserSession* findRequesterSession() const;
    TcpConnection* findRequesterConnection() const;
    const QObject* findClient() const { return m_client; }

    bool hasClientLeft() const;

    // For events beside the response. Without a connection nothing happens.
    void sendToRequester(const client_server_protocol::NetworkMessage& message) const;

private:
    TarnelServer* m_server;
    HandlerServices m_services;
    QPointer<TcpConnection> m_connection;
    QPointer<const QObject> m_client;
    bool m_hasClient = false;
    qint64 m_userId;
    QByteArray m_userSessionId;
};
