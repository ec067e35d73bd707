// A request to an outside service, and what has become of it.
#pragma once

#include <QNetworkRequest>

#include <functional>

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

    // The service has certainly not acted on the request, which can be sent again.
    bool m_isUnprocessed = false;

    // The service is out of reach or out of order: other requests will fare no better at the moment.
    bool m_isOutage = false;
};

// Called once, from the event loop, unless the client is destroyed first.
using HttpsReceiver = std::function<void(const HttpsAnswer&)>;
