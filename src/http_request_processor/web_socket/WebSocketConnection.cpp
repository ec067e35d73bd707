#include "http_request_processor/web_socket/WebSocketConnection.h"

#include "http_request_processor/web_socket/WritingTurns.h"

#include <QSslSocket>

namespace {

constexpr qint64 ReadBufferSize = 64 << 10; // also the most that a handshake may take
constexpr qint64 MaxIncomingMessageSize = 8 << 10;
constexpr qint64 MaxBacklogSize = 40 << 20;

} // namespace

WebSocketConnection::WebSocketConnection(QTcpSocket* tcpSocket, int handshakeTimeoutMs, WritingTurns* turns,
                                         QObject* parent)
    : QObject(parent),
      m_tcpSocket(tcpSocket),
      m_handshakeTimeoutMs(handshakeTimeoutMs),
      m_turns(turns),
      m_outbox([self = QPointer(this)] {
          if (self)
              self->askForTurn();
      })
{
    tcpSocket->setParent(this);
    tcpSocket->setReadBufferSize(ReadBufferSize);
    connect(tcpSocket, &QTcpSocket::disconnected, this, &WebSocketConnection::drop);
    // Before the library does, whose slots come second for that.
    connect(tcpSocket, &QTcpSocket::readyRead, this, &WebSocketConnection::onReadyRead);
    connect(tcpSocket, &QTcpSocket::bytesWritten, this, &WebSocketConnection::askForTurn);
    if (auto* sslSocket = qobject_cast<QSslSocket*>(tcpSocket))
        connect(sslSocket, &QSslSocket::encryptedBytesWritten, this, &WebSocketConnection::askForTurn);
    connect(&m_handshakeTimer, &GreenTimer::timeout, this, &WebSocketConnection::drop);
    m_handshakeTimer.start(m_handshakeTimeoutMs);
}

WebSocketConnection::~WebSocketConnection()
{
    // A socket that is still open says good-bye as it goes, with signals.
    if (m_socket)
        m_socket->disconnect(this);
    if (!m_tcpSocket)
        return;
    m_tcpSocket->disconnect(this);
    // A client that waits for the rest of a text would take the good-bye for it.
    if (m_outbox.isWithinText())
        m_tcpSocket->abort();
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

void WebSocketConnection::send(const SharedJsonEvent& event)
{
    if (!m_isOpen)
        return;
    // Asked before this one is added: a single large event is no reason.
    if (m_outbox.waitingSize() > MaxBacklogSize) {
        qWarning() << "Dropping a WebSocket that is not being read:" << m_tcpSocket->peerAddress().toString();
        return drop();
    }
    m_outbox.add(event);
    askForTurn();
}

void WebSocketConnection::close(QWebSocketProtocol::CloseCode code, const QString& reason)
{
    if (!std::exchange(m_isOpen, false))
        return;
    m_handshakeTimer.start(m_handshakeTimeoutMs);
    m_sayGoodBye = [this, code, reason] { m_socket->close(code, reason); };
    askForTurn();
}

void WebSocketConnection::onReadyRead()
{
    if (m_isLibraryReading)
        return;
    if (!m_tcpSocket->isTransactionStarted()) {
        if (m_outbox.isEmpty() && hasSocketRoom())
            return;
        // The library finds nothing there, until this is rolled back.
        m_tcpSocket->startTransaction();
        m_eventsBeforeReading = m_outbox.addedCount();
    }
    m_tcpSocket->skip(m_tcpSocket->bytesAvailable());
}

// The socket does not bear to be closed within its own signals, so all that may end in that waits for a turn.
void WebSocketConnection::askForTurn()
{
    if (m_hasTurn || !hasSocketRoom())
        return;
    if (m_outbox.isEmpty() && !m_tcpSocket->isTransactionStarted() && !m_sayGoodBye)
        return;
    m_hasTurn = true;
    m_turns->add(this);
}

void WebSocketConnection::takeTurn()
{
    m_hasTurn = false;
    if (!hasSocketRoom())
        return;

    if (m_tcpSocket->isTransactionStarted() && m_outbox.hasGiven(m_eventsBeforeReading)) {
        m_tcpSocket->rollbackTransaction();
        m_isLibraryReading = true;
        emit m_tcpSocket->readyRead();
        m_isLibraryReading = false;
        return askForTurn();
    }
    if (!m_outbox.isEmpty()) {
        const QByteArray portion = m_tcpSocket->isTransactionStarted()
                                       ? m_outbox.takePortion(m_eventsBeforeReading)
                                       : m_outbox.takePortion();
        if (portion.isEmpty())
            return;
        m_tcpSocket->write(portion);
        m_tcpSocket->flush(); // which takes most of the time, and so belongs into the turn
        return askForTurn();
    }
    if (m_sayGoodBye)
        std::exchange(m_sayGoodBye, {})();
}

bool WebSocketConnection::hasSocketRoom() const
{
    if (!m_tcpSocket || m_tcpSocket->state() != QAbstractSocket::ConnectedState)
        return false;
    const auto* sslSocket = qobject_cast<const QSslSocket*>(m_tcpSocket);
    return m_tcpSocket->bytesToWrite() + (sslSocket ? sslSocket->encryptedBytesToWrite() : 0)
           < Outbox::PortionSize;
}

void WebSocketConnection::drop()
{
    m_isOpen = false;
    deleteLater();
}
