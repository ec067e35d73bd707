// Requests to one outside service, over a connection that is kept. Only https, no redirects, and the peer's
// certificate must verify. Every request is answered once and from the event loop, unless the client is
// destroyed first.
//
// A service may take a single request on a new connection, and refuse the others until it has answered that
// one. Qt opens a new one without a word when an idle one has been closed. So after each pause one request
// goes first:
//
//     while (!waiting.empty() && client.hasRoom())
//         client.send(takeFirst(&waiting), receiver);     // and again after each answer, and when roomMade
#pragma once

#include <QNetworkRequest>
#include <QTimer>

#include <functional>

class QNetworkAccessManager;

struct HttpsRequest
{
    QNetworkRequest m_head;
    QByteArray m_body; // makes it a POST; without one it is a GET
};

struct HttpsAnswer
{
    int m_status = 0; // 0 if none has come
    QByteArray m_body;
    QString m_failure; // empty after a success. Fit for the log: it holds nothing of the request.

    // The service has refused the request unseen, or the connection ended before it. It can be sent again.
    bool m_isUnprocessed = false;
};

class HttpsClient : public QObject
{
    Q_OBJECT

public:
    using Receiver = std::function<void(const HttpsAnswer&)>;

    // For a request that stays unprocessed.
    static constexpr int MaxRepetitions = 10;

    // With a connection that has been silent for longer than the patience nothing more is sent.
    HttpsClient(int timeoutMs, int patienceMs);

    void send(const HttpsRequest& request, const Receiver& receiver);
    bool hasRoom() const;
    qsizetype underWayCount() const { return m_underWayCount; }

signals:
    void roomMade(); // the connection has been silent for too long, and the next request gets a new one
    void unsentRecalled(const QNetworkAccessManager* from); // what it has not sent yet ends as unprocessed

private:
    class Connection;

    void start(Connection* connection, HttpsRequest request, const Receiver& receiver);
    void onAnswer(Connection* connection, int status);
    void onSilence();
    void leave(Connection* connection);
    void deleteIfUnused(Connection* connection);

    const int m_timeoutMs;
    Connection* m_connection = nullptr; // for the next request, which makes it if there is none
    qsizetype m_underWayCount = 0;
    QTimer m_patience;
};
