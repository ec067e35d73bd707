// Requests to one outside service, over connections that are kept. Only https, no redirects, and the peer's
// certificate must verify. Every request is answered once and from the event loop, unless the client is
// destroyed first.
#pragma once

#include <QNetworkRequest>
#include <QObject>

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
};

class HttpsClient : public QObject
{
public:
    using Receiver = std::function<void(const HttpsAnswer&)>;

    explicit HttpsClient(int timeoutMs) : m_timeoutMs(timeoutMs) {}

    void send(const HttpsRequest& request, const Receiver& receiver);

private:
    void start(HttpsRequest request, const Receiver& receiver);
    void retire(QNetworkAccessManager* manager);

    const int m_timeoutMs;
    QNetworkAccessManager* m_manager = nullptr; // made by the first request: most servers never send one
};
