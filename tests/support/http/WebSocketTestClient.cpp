/*
 * Opens a WebSocket to the local server over TLS and collects its text messages in `m_texts` until
 * a test takes them.
 */
#include "support/http/WebSocketTestClient.h"

#include "support/AnyCertificate.h"
#include "support/Test.h"
#include "support/Wait.h"

WebSocketTestClient::WebSocketTestClient(quint16 port, const QString& cookies)
{
    m_socket.setSslConfiguration(acceptingAnyCertificate());
    QObject::connect(&m_socket, &QWebSocket::textMessageReceived,
                     [this](const QString& text) { m_texts += text; });

    bool hasOpened = false;
    // The connections end with this object, so no later signal can write to the local flag.
    const QObject scope;
    QObject::connect(&m_socket, &QWebSocket::connected, &scope, [&] { hasOpened = true; });
    QNetworkRequest request(QString("wss://127.0.0.1:%1/api/v1/events").arg(port));
    request.setRawHeader("Cookie", cookies.toUtf8());
    m_socket.open(request);
    EXPECT_TRUE(waitUntil([&] { return hasOpened; }));
}

QStringList WebSocketTestClient::takeTexts()
{
    bool hasPong = false;
    const QObject scope;
    QObject::connect(&m_socket, &QWebSocket::pong, &scope, [&] { hasPong = true; });
    runPendingEvents();
    m_socket.ping();
    // A socket that closes ends the wait early, but still fails the expectation if no pong came.
    EXPECT_TRUE(waitUntil([&] { return hasPong || !m_socket.isValid(); }) && hasPong);
    return std::exchange(m_texts, {});
}

QString WebSocketTestClient::closure()
{
    if (!waitUntil([&] { return m_socket.state() == QAbstractSocket::UnconnectedState; }))
        return "still open";
    // Code 1000 without a reason gives "1000", as the trailing blank is trimmed.
    return QString("%1 %2").arg(m_socket.closeCode()).arg(m_socket.closeReason()).trimmed();
}
