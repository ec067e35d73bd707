// The WebSocket of a browser that has logged in. It is open when the constructor returns.
#pragma once

#include <QWebSocket>

class WebSocketTestClient
{
public:
    WebSocketTestClient(quint16 port, const QString& cookies);

    // All that the server has sent so far: its pong comes behind it.
    QStringList takeTexts();

    // Waits for it: the code and the reason.
    QString closure();

    QStringList m_texts;
    QWebSocket m_socket;
};
