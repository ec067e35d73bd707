/*
 * Looks up a host and tries its addresses in the order given until one accepts, each with an equal
 * part of the time. If none does, the reason is that of the last one tried.
 */
#include "ldap/impl/BlockingConnect.h"

#include <QScopeGuard>

#include <netdb.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

// It bounds connect too. 0 for no limit.
void setSendTimeout(int socket, int timeoutMs)
{
    const timeval timeout{.tv_sec = timeoutMs / 1000, .tv_usec = timeoutMs % 1000 * 1000};
    setsockopt(socket, SOL_SOCKET, SO_SNDTIMEO, &timeout, sizeof timeout);
}

int connectTo(const addrinfo& address, int timeoutMs, ConnectionThread::Link& link, QString* reason)
{
    const int socket = ::socket(address.ai_family, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (socket < 0) {
        *reason = qt_error_string();
        return -1;
    }

    setSendTimeout(socket, timeoutMs);
    // The link must know the socket before connect blocks on it, or nothing could interrupt that.
    // When the send timeout runs out, connect fails with EINPROGRESS, which is reported as a
    // timeout.
    if (!link.watchSocket(socket) || connect(socket, address.ai_addr, address.ai_addrlen) != 0) {
        *reason = qt_error_string(errno == EINPROGRESS ? ETIMEDOUT : errno);
        close(socket);
        link.releaseSockets();
        return -1;
    }
    // The limit was for connect alone; later writes may block for as long as they need.
    setSendTimeout(socket, 0);
    const int on = 1;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    return socket;
}

} // namespace

int connectBlocking(const QByteArray& host, quint16 port, int timeoutMs, ConnectionThread::Link& link,
                    QString* reason)
{
    // Without the socket type, an address could be listed once for each type and take several
    // parts of the time.
    addrinfo hints{};
    hints.ai_socktype = SOCK_STREAM;
    addrinfo* addresses = nullptr;
    if (const int error = getaddrinfo(host, QByteArray::number(port), &hints, &addresses)) {
        *reason = gai_strerror(error);
        return -1;
    }
    const auto freeAddresses = qScopeGuard([&] { freeaddrinfo(addresses); });

    // With 15000 ms and 3 addresses each gets 5000 ms. Time that one leaves unused does not pass
    // to the next.
    int count = 0;
    for (const addrinfo* address = addresses; address; address = address->ai_next)
        ++count;
    int socket = -1;
    for (const addrinfo* address = addresses; address && socket < 0; address = address->ai_next)
        socket = connectTo(*address, timeoutMs / count, link, reason);
    return socket;
}
