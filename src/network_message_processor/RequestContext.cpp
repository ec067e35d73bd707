#include "network_message_processor/RequestContext.h"

#include "network/TcpConnection.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSessionPool.h"

RequestContext::RequestContext(TarnelServer* server, const HandlerServices& services,
                               TcpConnection* connection)
    : RequestContext(server, services, connection, -1, QByteArray())
{
}

RequestContext::RequestContext(TarnelServer* server, const HandlerServices& services,
                               TcpConnection* connection, qint64 userId, const QByteArray& userSessionId)
    : m_server(server),
      m_services(services),
      m_connection(connection),
      m_userId(userId),
      m_userSessionId(userSessionId)
{
    setClient(connection);
}

void RequestContext::setClient(const QObject* client)
{
    m_client = client;
    m_hasClient = client != nullptr;
}

bool RequestContext::hasClientLeft() const
{
    return (m_hasClient && !m_client) || (m_connection && m_connection->hasClientLeft());
}

Engine* RequestContext::engine() const
{
    return m_server->engine();
}

UserSession* RequestContext::findRequesterSession() const
{
    return m_server->userSessionPool()->findUserSessionByUserSessionId(m_userSessionId);
}

TcpConnection* RequestContext::findRequesterConnection() const
{
    return m_connection;
}

void RequestContext::sendToRequester(const client_server_protocol::NetworkMessage& message) const
{
    if (m_connection)
        m_connection->sendToClient(message);
}
