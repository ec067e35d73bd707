// Receives one new client, away from the main thread: waits for its first bytes, makes the TLS handshake if
// that is what they are and looks again, and hands the socket over with all its bytes unread. A client that
// is refused, leaves or takes too long is dropped. In every case the resolver deletes itself.
#pragma once

#include "common/GreenTimer.h"
#include "network/impl/Protocol.h"

#include <QSslConfiguration>

#include <functional>
#include <memory>

class QSslSocket;
class TcpSocketWorkerThread;

class TcpSocketProtocolResolver : public QObject
{
public:
    // Called on the resolver's thread for DataFrame, Http and WebSocket. The socket belongs to no thread, so
    // that nothing happens to it until one pulls it in.
    using HandOver = std::function<void(Protocol, std::unique_ptr<QSslSocket>)>;

    // Takes the descriptor, moves to the given thread and starts there.
    // The time counts once for the first bytes and once more for the handshake and the first bytes behind it.
    TcpSocketProtocolResolver(int socketDescriptor, TcpSocketWorkerThread* thread,
                              const QSslConfiguration& sslConfiguration, int timeoutMs, HandOver handOver);
    ~TcpSocketProtocolResolver() override;

private:
    void start(int socketDescriptor);
    void awaitFirstBytes();
    void tryResolveProtocol();
    void onResolved(Protocol protocol);
    void startEncryption();
    void drop();

    TcpSocketWorkerThread* const m_thread;
    const QSslConfiguration m_sslConfiguration;
    const HandOver m_handOver;
    std::unique_ptr<QSslSocket> m_socket;
    GreenTimer m_timer{this};
};
