// Tells browsers of changes to their rooms and messages. A WebSocket belongs to the user session that its
// cookie names, and is closed when that ends. Like every answer, an event waits for its commit.
#pragma once

#include "common/FlatSet.h"
#include "http_request_processor/web_socket/WritingTurns.h"

#include <QHash>
#include <QWebSocketServer>

class Engine;
class EngineEvent;
class UserSession;
class UserSessionPool;
class WebSocketConnection;

class WebSocketServer : public QObject
{
public:
    WebSocketServer(const Engine* engine, const UserSessionPool* sessions, QObject* parent = nullptr);
    ~WebSocketServer() override;

    // Takes over a socket whose upgrade request is still unread.
    void handleConnection(QTcpSocket* socket);

    // For how long later clients may take over a handshake.
    void setHandshakeTimeout(int timeoutMs) { m_handshakeTimeoutMs = timeoutMs; }

private:
    void onNewConnection();
    UserSession* authenticate(const QWebSocket* socket) const;
    void subscribe(WebSocketConnection* connection, UserSession* session);
    void preloadUnreadTextMessages(const WebSocketConnection* connection, qint64 userId);
    void unsubscribe(WebSocketConnection* connection, qint64 userId);
    void onEngineEvent(const EngineEvent& event);

    const Engine* const m_engine;
    const UserSessionPool* const m_sessions;
    QWebSocketServer m_handshaker;
    int m_handshakeTimeoutMs = 10'000;
    WritingTurns m_turns;

    // The library does not tell which TCP socket a new WebSocket was made of, but both know their addresses.
    QHash<QString, WebSocketConnection*> m_handshakingByAddresses;

    QMultiHash<qint64, WebSocketConnection*> m_connectionsByUserId;
    FlatSet<qint64> m_listenerIds; // its keys
};
