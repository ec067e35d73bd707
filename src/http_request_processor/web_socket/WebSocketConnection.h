// One client's WebSocket, from before its handshake to its end, when the object deletes itself. It only
// sends: what the client says is dropped, and he can make the server neither hold much nor wait long.
#pragma once

#include "common/GreenTimer.h"

#include <QPointer>
#include <QWebSocket>

class WebSocketConnection : public QObject
{
    Q_OBJECT

public:
    WebSocketConnection(QTcpSocket* tcpSocket, int handshakeTimeoutMs, QObject* parent);
    ~WebSocketConnection() override;

    // Takes over what the handshake has made of the TCP socket.
    void open(QWebSocket* socket);

    void sendTexts(const QStringList& texts);
    void close(QWebSocketProtocol::CloseCode code, const QString& reason = {});

private:
    void dropIfBackloggedTooFar();
    void drop();

    const QPointer<QTcpSocket> m_tcpSocket; // the library deletes it once it is disconnected
    const int m_handshakeTimeoutMs;
    std::unique_ptr<QWebSocket> m_socket;
    bool m_isOpen = false;
    GreenTimer m_handshakeTimer; // for the opening one and for the closing one
};
