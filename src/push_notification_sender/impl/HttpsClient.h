// Single requests to any web server: only over https, without redirects, and the peer's certificate must
// verify. Each makes a connection of its own.
#pragma once

#include "push_notification_sender/impl/HttpsMessage.h"

#include <QObject>

class HttpsClient : public QObject
{
public:
    explicit HttpsClient(int timeoutMs) : m_timeoutMs(timeoutMs) {}

    void send(const HttpsRequest& request, const HttpsReceiver& receiver);

private:
    const int m_timeoutMs;
};
