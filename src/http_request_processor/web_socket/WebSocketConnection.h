// One client's WebSocket, from before its handshake to its end, when the object deletes itself. It only
// sends: what the client says is dropped, and he can make the server neither hold much nor wait long.
//
// The library shakes hands, reads and says good-bye. It would take a whole message at once, and copy it for
// each client. So the events are written past it, as fast as the client takes them, and the library gets to
// read nothing until he has them all: its pong comes behind them, and never into the middle of a frame.
#pragma once

#include "common/GreenTimer.h"
#include "http_request_processor/web_socket/Outbox.h"

#include <QPointer>
#include <QWebSocket>

class WritingTurns;

class WebSocketConnection : public QObject
{
    Q_OBJECT

public:
    WebSocketConnection(QTcpSocket* tcpSocket, int handshakeTimeoutMs, WritingTurns* turns, QObject* parent);
    ~WebSocketConnection() override;

    // Takes over what the handshake has made of the TCP socket.
    void open(QWebSocket* socket);

    // It leaves in the turns of the connection.
    void send(const SharedJsonEvent& event);
    void takeTurn();

    // After what has been sent.
    void close(QWebSocketProtocol::CloseCode code, const QString& reason = {});

private:
    void onReadyRead();
    void askForTurn();
    bool hasSocketRoom() const;
    void drop();

    const QPointer<QTcpSocket> m_tcpSocket; // the library deletes it once it is disconnected
    const int m_handshakeTimeoutMs;
    WritingTurns* const m_turns;
    std::unique_ptr<QWebSocket> m_socket;
    bool m_isOpen = false;
    bool m_hasTurn = false;
    bool m_isLibraryReading = false;
    quint64 m_eventsBeforeReading = 0; // what the client says is answered behind these
    Outbox m_outbox;
    std::function<void()> m_sayGoodBye; // if that is to be done when the outbox is empty
    GreenTimer m_handshakeTimer;        // for the opening one and for the closing one
};
