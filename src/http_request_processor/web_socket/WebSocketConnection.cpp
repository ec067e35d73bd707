#include "http_request_processor/web_socket/WebSocketConnection.h"

#include <QSslSocket>

namespace {

constexpr qint64 ReadBufferSize = 64 << 10; // also the most that a handshake may take
constexpr qint64 MaxIncomingMessageSize = 8 << 10;
constexpr qint64 MaxBacklogSize = 40 << 20;

} // namespace

WebSocketConnection::WebSocketConnection(QTcpSocket* tcpSocket, int handshakeTimeoutMs, QObject* parent)
    : QObject(parent),
      m_tcpSocket(tcpSocket),
      m_handshakeTimeoutMs(handshakeTimeoutMs)
{
    tcpSocket->setParent(this);
    tcpSocket->setReadBufferSize(ReadBufferSize);
    connect(tcpSocket, &QTcpSocket::disconnected, this, &WebSocketConnection::drop);
    // The library answers every ping, whether or not the client reads.
    connect(tcpSocket, &QTcpSocket::readyRead, this, &WebSocketConnection::dropIfBackloggedTooFar);
    connect(&m_handshakeTimer, &GreenTimer::timeout, this, &WebSocketConnection::drop);
    m_handshakeTimer.start(m_handshakeTimeoutMs);
}

WebSocketConnection::~WebSocketConnection()
{
    // A socket that is still open says good-bye as it goes, with signals.
    if (m_socket)
        m_socket->disconnect(this);
    if (m_tcpSocket)
        m_tcpSocket->disconnect(this);
}

void WebSocketConnection::open(QWebSocket* socket)
{
    m_handshakeTimer.stop();
    m_socket.reset(socket);
    m_socket->setMaxAllowedIncomingFrameSize(MaxIncomingMessageSize);
    m_socket->setMaxAllowedIncomingMessageSize(MaxIncomingMessageSize);
    m_isOpen = true;

    // Whichever side begins to close, a client that reads nothing could keep it from ever ending.
    connect(socket, &QWebSocket::aboutToClose, this, [this] {
        if (std::exchange(m_isOpen, false))
            m_handshakeTimer.start(m_handshakeTimeoutMs);
    });
}

void WebSocketConnection::sendTexts(const QStringList& texts)
{
    if (!m_isOpen)
        return;
    for (const QString& text : texts)
        m_socket->sendTextMessage(text);
    dropIfBackloggedTooFar();
}

void WebSocketConnection::close(QWebSocketProtocol::CloseCode code, const QString& reason)
{
    if (m_isOpen)
        m_socket->close(code, reason);
}

void WebSocketConnection::dropIfBackloggedTooFar()
{
    if (!m_isOpen)
        return;
    const auto* sslSocket = qobject_cast<const QSslSocket*>(m_tcpSocket);
    if (m_tcpSocket->bytesToWrite() + (sslSocket ? sslSocket->encryptedBytesToWrite() : 0) <= MaxBacklogSize)
        return;
    qWarning() << "Dropping a WebSocket that is not being read:" << m_tcpSocket->peerAddress().toString();
    drop();
}

void WebSocketConnection::drop()
{
    m_isOpen = false;
    deleteLater();
}
