/*
 * Plays many TLS clients with four threads. A run gives each thread one poller and every fourth
 * client; the thread connects its clients on first use, starts them, and then receives, flushes
 * and hands over bytes until each client's handler has returned true. run adds the splitting into
 * frames to runOnBytes. Since a client belongs to one thread, it needs no lock, but the handlers
 * of clients in different threads run at the same time. Connections stay open from one run to the
 * next.
 */
#include "app/Crowd.h"

#include "network/NetworkUtil.h"
#include "support/Wait.h"
#include "support/client/TestClient.h"

#include <QElapsedTimer>
#include <QtEndian>

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <openssl/ssl.h>
#include <sys/epoll.h>
#include <unistd.h>

#include <future>

using client_server_protocol::NetworkMessageType;

namespace {

constexpr int ThreadCount = 4;
constexpr int RunTimeoutMs = 300'000;

} // namespace

int Crowd::Arrival::code() const
{
    const char* codes = m_frame.data().constData();
    const auto first = qFromLittleEndian<qint16>(codes);
    // A compressed frame begins with the mark, and its real code follows two bytes later.
    return first == NetworkMessageType::CompressionMark ? qFromLittleEndian<qint16>(codes + sizeof first)
                                                        : first;
}

Crowd::Client::~Client()
{
    SSL_free(m_ssl);
}

void Crowd::Client::send(const NetworkMessage& message)
{
    sendFrame(TestClient::frameOf(message));
}

void Crowd::Client::sendFrame(const QByteArray& frame)
{
    // Appending is all that may happen to bytes that wait: after an unfinished SSL_write, OpenSSL
    // must get the same bytes again. Their address may change, thanks to
    // SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER.
    m_unsent += frame;
    flush();
}

void Crowd::Client::connect(quint16 port, SSL_CTX* context, int poller)
{
    const int descriptor = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    const int yes = 1;
    setsockopt(descriptor, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
    const sockaddr_in address{AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}, {}};
    if (::connect(descriptor, reinterpret_cast<const sockaddr*>(&address), sizeof address) < 0
        && errno != EINPROGRESS)
        qFatal("Client %d cannot connect: %s", m_index, strerror(errno));

    BIO* socket = BIO_new_socket(descriptor, BIO_CLOSE);
    m_ssl = SSL_new(context);
    SSL_set_bio(m_ssl, socket, socket);
    SSL_set_connect_state(m_ssl); // the first write makes the TLS handshake

    // Edge-triggered: an event comes only when something changes, so receive has to read until
    // nothing is left. The poller keeps the client's address, so the client must not move.
    epoll_event event{EPOLLIN | EPOLLOUT | EPOLLET, {.ptr = this}};
    epoll_ctl(poller, EPOLL_CTL_ADD, descriptor, &event);
}

void Crowd::Client::flush()
{
    if (m_unsent.isEmpty())
        return;
    const int written = SSL_write(m_ssl, m_unsent.constData(), int(m_unsent.size()));
    if (written > 0)
        m_unsent.remove(0, written);
    else
        requireRetry(written);
}

QByteArray Crowd::Client::receive()
{
    QByteArray received;
    char bytes[SSL3_RT_MAX_PLAIN_LENGTH];
    int size = 0;
    while ((size = SSL_read(m_ssl, bytes, sizeof bytes)) > 0)
        received.append(bytes, size);
    requireRetry(size);
    return received;
}

void Crowd::Client::requireRetry(int result) const
{
    const int error = SSL_get_error(m_ssl, result);
    if (error != SSL_ERROR_WANT_READ && error != SSL_ERROR_WANT_WRITE)
        qFatal("Client %d has lost its connection.", m_index);
}

Crowd::Crowd(quint16 port, int clientCount) : m_port(port), m_context(SSL_CTX_new(TLS_client_method()))
{
    NetworkUtil::raiseOpenFileLimit();
    SSL_CTX_set_mode(m_context, SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
    SSL_CTX_set_read_ahead(m_context, 1);
    for (int i = 0; i < ThreadCount; ++i)
        m_pollers.push_back(epoll_create1(EPOLL_CLOEXEC));
    for (int i = 0; i < clientCount; ++i)
        m_clients.emplace_back(i);
}

Crowd::~Crowd()
{
    for (const int poller : m_pollers)
        close(poller);
    // Drops only the Crowd's reference; the clients, destroyed after this body, hold their own
    // through their SSL objects.
    SSL_CTX_free(m_context);
}

double Crowd::run(const Start& start, const Handle& handle)
{
    return runOnBytes(start, [&](Client& client, const QByteArray& bytes) {
        client.m_reader.append(bytes);
        bool isDone = client.m_isDone;
        // Later frames in the same bytes are still taken out but no longer handled, so they do not
        // turn up in the next run.
        for (DataFrame frame; !(frame = client.m_reader.takeFrame()).isNull();)
            isDone = isDone || handle(client, Arrival{frame});
        return isDone;
    });
}

double Crowd::runOnBytes(const Start& start, const HandleBytes& handle)
{
    QElapsedTimer timer;
    timer.start();
    std::vector<std::future<qint64>> threads;
    for (size_t i = 0; i < m_pollers.size(); ++i) {
        threads.push_back(std::async(std::launch::async, [&, i] {
            serve(i, start, handle);
            return timer.nsecsElapsed();
        }));
    }

    qint64 nanoseconds = 0;
    for (std::future<qint64>& thread : threads) {
        const auto hasEnded = [&] {
            return thread.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        };
        if (!waitUntil(hasEnded, RunTimeoutMs))
            qFatal("The clients wait in vain.");
        nanoseconds = std::max(nanoseconds, thread.get());
    }
    return double(nanoseconds) / 1e9;
}

void Crowd::serve(size_t threadIndex, const Start& start, const HandleBytes& handle)
{
    const int poller = m_pollers[threadIndex];
    int busyCount = 0;
    // Thread 1 of 4 gets clients 1, 5, 9 and so on. With fewer clients than threads, some threads
    // have none and end at once.
    for (size_t i = threadIndex; i < m_clients.size(); i += m_pollers.size()) {
        Client& client = m_clients[i];
        if (!client.m_ssl)
            client.connect(m_port, m_context, poller);
        client.m_isDone = false;
        ++busyCount;
        start(client);
    }

    while (busyCount > 0) {
        epoll_event events[64];
        const int count = epoll_wait(poller, events, std::size(events), /*timeout=*/-1);
        for (int i = 0; i < count; ++i) {
            Client& client = *static_cast<Client*>(events[i].data.ptr);
            const QByteArray bytes = client.receive();
            // The bytes just read may have completed the TLS handshake, so what send could not
            // write goes out now.
            client.flush();
            // The exchange counts a client down once, although handle still runs for bytes that
            // come after it is done.
            if (!bytes.isEmpty() && handle(client, bytes) && !std::exchange(client.m_isDone, true))
                --busyCount;
        }
    }
}
