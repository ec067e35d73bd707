/*
 * Hands new connections from the listener to the pool and answers the pool's messages, noting the
 * sender of each so that a test can get from a client to its connection.
 */
#include "PingServer.h"

using namespace client_server_protocol;

PingServer::PingServer()
{
    m_pool->setTimeouts({.pingMs = 600'000}); // on a busy machine the silent ones may have to wait for long
    QObject::connect(&m_listener, &TcpListener::newDataFrameConnection, m_pool.get(),
                     &TcpConnectionPool::createConnection);
    QObject::connect(
        m_pool.get(), &TcpConnectionPool::networkMessage,
        [this](const NetworkMessage& message, TcpConnection* connection) { answer(message, connection); });
}

TcpConnection* PingServer::connectionOf(TestClient& client)
{
    // Has to come first: only a message from this client makes it the last sender, otherwise the
    // one before it would be returned.
    client.catchUp();
    return m_lastSender;
}

bool PingServer::isServed(TestClient& client)
{
    return client.ask<TcpPingRequest>(42, 0).clientTimestampUtcInMillis() == 42;
}

void PingServer::answer(const NetworkMessage& message, TcpConnection* connection)
{
    m_lastSender = connection;
    if (const auto* ping = message.as<TcpPingRequest>()) {
        ++m_pingCount;
        connection->sendToClient(TcpPingResponse(ping->requestId(), ping->clientTimestampUtcInMillis(), 0));
    } else if (const auto* handshake = message.as<HandshakeRequest>()) {
        // Set before the response leaves, so a client that has its answer already counts as
        // greeted.
        connection->setClientProtocolVersion(handshake->clientProtocolVersion());
        connection->sendToClientWithDeletion(
            std::make_unique<HandshakeResponse>(handshake->requestId(), ResponseError()));
    } else {
        // The message is only lent by reference, so a copy is kept.
        m_otherMessages.push_back(message.clone());
    }
}
