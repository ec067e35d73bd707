// One HTTP/2 connection over TLS, on which many requests are under way at once. Qt has HTTP/2 too, but does
// not tell of a request that fails whether the service may have acted on it. This does.
#pragma once

#include "push_notification_sender/impl/HttpsMessage.h"

#include <QSslSocket>
#include <QTimer>

#include <list>

struct nghttp2_session;

class Http2Connection : public QObject
{
    Q_OBJECT

public:
    // Connects at once, to the host of the address. The peer's certificate must verify.
    Http2Connection(const QUrl& url, QAbstractSocket::NetworkLayerProtocol protocol, int timeoutMs,
                    QObject* parent);
    ~Http2Connection() override;

    // Of the answer only the status is kept.
    void send(const HttpsRequest& request, const HttpsReceiver& receiver);

    qsizetype underWayCount() const { return m_underWayCount; }
    qsizetype maxUnderWay() const; // what the other side takes at once. More would wait here.
    bool hasComeAbout() const { return m_hasComeAbout; }

signals:
    void closing(); // it takes no more requests. Those that are under way may still be answered.

private:
    struct Exchange;
    struct Callbacks;

    void connectTo(const QUrl& url, QAbstractSocket::NetworkLayerProtocol protocol);
    void onEncrypted();
    void submit(Exchange* exchange);
    void sendAsHttp1(Exchange* exchange);
    void flush();
    void receive();
    void finish(Exchange* exchange, const QString& failure, bool isUnprocessed);
    void giveUpLateExchanges();
    void end(const QString& reason);

    const int m_timeoutMs;
    QSslSocket m_socket;
    nghttp2_session* m_session = nullptr;
    std::list<Exchange> m_exchanges;
    qsizetype m_underWayCount = 0;
    bool m_hasComeAbout = false;
    bool m_isHttp2 = false;
    QString m_tlsFailure;
    QTimer m_deadlineTimer;
    QTimer m_idleTimer;
};
