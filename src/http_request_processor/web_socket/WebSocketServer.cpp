#include "http_request_processor/web_socket/WebSocketServer.h"

#include "common/CommitQueue.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "http_request_processor/authentication/TarnelUserSessionIdCookie.h"
#include "http_request_processor/web_socket/JsonEventFactory.h"
#include "http_request_processor/web_socket/WebSocketConnection.h"
#include "http_server_core/HttpCookie.h"
#include "server/sessions/UserSessionPool.h"

#include <QTcpSocket>
#include <QTimer>

namespace {

template<class Socket>
QString addressesOf(const Socket* socket)
{
    return QString("%1 %2 %3")
        .arg(socket->localAddress().toString(), socket->peerAddress().toString(),
             QString::number(socket->peerPort()));
}

} // namespace

WebSocketServer::WebSocketServer(const Engine* engine, const UserSessionPool* sessions, QObject* parent)
    : QObject(parent),
      m_engine(engine),
      m_sessions(sessions),
      m_handshaker("Tarnel WebSocket Server", QWebSocketServer::SecureMode)
{
    connect(&m_handshaker, &QWebSocketServer::newConnection, this, &WebSocketServer::onNewConnection);
    connect(engine, &Engine::engineEvent, this, &WebSocketServer::onEngineEvent);
}

WebSocketServer::~WebSocketServer()
{
    // While the tables that they take themselves out of are still there.
    qDeleteAll(findChildren<WebSocketConnection*>(Qt::FindDirectChildrenOnly));
}

void WebSocketServer::handleConnection(QTcpSocket* socket)
{
    auto* connection = new WebSocketConnection(socket, m_handshakeTimeoutMs, &m_turns, this);
    const QString addresses = addressesOf(socket);
    m_handshakingByAddresses.insert(addresses, connection);
    connect(connection, &QObject::destroyed, this, [this, addresses, connection] {
        if (m_handshakingByAddresses.value(addresses) == connection)
            m_handshakingByAddresses.remove(addresses);
    });
    m_handshaker.handleConnection(socket);
}

void WebSocketServer::onNewConnection()
{
    QWebSocket* socket = m_handshaker.nextPendingConnection();
    if (!socket)
        return;
    WebSocketConnection* connection = m_handshakingByAddresses.take(addressesOf(socket));
    if (!connection) // it has hung up, and so has no address any more
        return socket->deleteLater();

    connection->open(socket);
    if (UserSession* session = authenticate(socket))
        subscribe(connection, session);
    else
        connection->close(QWebSocketProtocol::CloseCodePolicyViolated, "Authentication failed");
}

UserSession* WebSocketServer::authenticate(const QWebSocket* socket) const
{
    const QString header = QString::fromUtf8(socket->request().rawHeader("Cookie"));
    for (const HttpCookie& cookie : HttpCookieList::fromHeaderValue(header)) {
        if (cookie.name() != TarnelUserSessionIdCookie::Name)
            continue;
        const std::optional<QByteArray> id = TarnelUserSessionIdCookie::decode(cookie.value().toUtf8());
        if (!id)
            return nullptr;
        UserSession* session = m_sessions->findUserSessionByUserSessionId(*id);
        if (session && !session->isEnding())
            return session;
    }
    return nullptr;
}

void WebSocketServer::subscribe(WebSocketConnection* connection, UserSession* session)
{
    session->addWebSocket(connection);
    const qint64 userId = session->userId();
    m_connectionsByUserId.insert(userId, connection);
    m_listenerIds.insert(userId);
    preloadUnreadTextMessages(connection, userId);

    connect(connection, &QObject::destroyed, this,
            [this, connection, userId] { unsubscribe(connection, userId); });
    connect(session, &QObject::destroyed, connection, [this, connection, userId] {
        unsubscribe(connection, userId);
        m_engine->commitQueue()->inOrder(
            connection, [connection] { connection->close(QWebSocketProtocol::CloseCodeNormal); });
    });
}

// The events say how many messages he has not read. The first of them must not hold up everybody for that.
void WebSocketServer::preloadUnreadTextMessages(const WebSocketConnection* connection, qint64 userId)
{
    if (m_engine->textMessageEngine()->preloadUnreadTextMessages(userId))
        return;
    QTimer::singleShot(TextMessageEngine::PreloadPauseMs, connection,
                       [this, connection, userId] { preloadUnreadTextMessages(connection, userId); });
}

void WebSocketServer::unsubscribe(WebSocketConnection* connection, qint64 userId)
{
    m_connectionsByUserId.remove(userId, connection);
    if (!m_connectionsByUserId.contains(userId))
        m_listenerIds.remove(userId);
}

void WebSocketServer::onEngineEvent(const EngineEvent& event)
{
    if (m_listenerIds.isEmpty())
        return;

    // Who gets what is settled now: a socket that opens before the commit has no business with this event.
    std::vector<std::pair<SharedJsonEvent, std::vector<QPointer<WebSocketConnection>>>> deliveries;
    for (const auto& [jsonEvent, userIds] : JsonEventFactory::createFrom(event, m_listenerIds, m_engine)) {
        std::vector<QPointer<WebSocketConnection>> connections;
        connections.reserve(userIds.size());
        for (const qint64 userId : userIds) {
            for (auto [one, end] = std::as_const(m_connectionsByUserId).equal_range(userId); one != end;
                 ++one)
                connections.emplace_back(*one);
        }
        deliveries.emplace_back(jsonEvent, std::move(connections));
    }
    if (deliveries.empty())
        return;

    m_engine->commitQueue()->afterCommit(this, [this, deliveries = std::move(deliveries)] {
        for (const auto& [event, connections] : deliveries) {
            for (const QPointer<WebSocketConnection>& connection : connections) {
                if (connection)
                    connection->send(event);
            }
        }
        m_turns.begin(); // so that an event is on its way before the answer to the request that has caused it
    });
}
