// A listener and a pool with the least behind them that a client can talk to: handshakes and pings are
// answered, all other messages are kept.
#pragma once

#include "client_server_protocol/messages/Pings.h"
#include "common/CommitQueue.h"
#include "network/TcpConnectionPool.h"
#include "network/TcpListener.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/client/TestCertificate.h"
#include "support/client/TestClient.h"

class PingServer : public testing::Test
{
protected:
    PingServer();

    quint16 port() const { return m_listener.serverPort(); }

    // Connects the client by a ping and gives the server's side of it.
    TcpConnection* connectionOf(TestClient& client);

    static bool isServed(TestClient& client);

    LogCapture m_log;
    TestClient::Messages m_otherMessages;
    int m_pingCount = 0;
    CommitQueue m_commitQueue;
    LongWorkScheduler m_turns{&m_commitQueue};
    std::unique_ptr<TcpConnectionPool> m_pool = std::make_unique<TcpConnectionPool>(&m_commitQueue, &m_turns);
    TcpListener m_listener{HostPort("127.0.0.1", 0), TestCertificate().toSslCertificate()};

private:
    void answer(const client_server_protocol::NetworkMessage& message, TcpConnection* connection);

    TcpConnection* m_lastSender = nullptr;
};
