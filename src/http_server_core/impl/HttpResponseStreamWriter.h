// Writes one response at a time to a socket: empty, whole, or from a given byte to the end; never in chunks.
// The body is read only as fast as the client takes it.
#pragma once

#include "http_server_core/HttpRequest.h"
#include "http_server_core/HttpResponse.h"
#include "http_server_core/impl/ReceivedBytes.h"

namespace http_server_core_impl {

class HttpResponseStreamWriter
{
public:
    explicit HttpResponseStreamWriter(QTcpSocket* socket) : m_socket(socket) {}

    // The response must live until it is written.
    Progress start(const HttpRequest& request, const HttpResponse& response, bool mayKeepAlive);

    // For whenever the socket has got rid of bytes. Complete once all have left it. A body that gives less
    // than was announced is a failure.
    Progress writeMore();

    // Whether the last response told the client that he may send another request.
    bool keepsAlive() const { return m_keepsAlive; }

private:
    [[nodiscard]] bool writeWithNextPortion(QByteArray bytes);
    qint64 unsentBytes() const;

    QTcpSocket* const m_socket;
    const HttpResponse* m_response = nullptr;
    qint64 m_position = 0;
    qint64 m_bodyBytesLeft = 0;
    bool m_keepsAlive = false;
};

} // namespace http_server_core_impl
