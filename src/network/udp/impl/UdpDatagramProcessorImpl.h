// The relay as it lives on its thread: it answers pings, and passes each audio frame on to those who listen,
// encrypted for each of them. Whatever else arrives is dropped without an answer.
#pragma once

#include "common/HostPort.h"
#include "common/LogBudget.h"
#include "network/NetworkMessageStatistician.h"
#include "network/udp/impl/UdpConnectionPool.h"

#include <QSocketNotifier>

class Mailbox;

class UdpDatagramProcessorImpl : public QObject
{
public:
    // The mailbox brings the news of the main thread.
    explicit UdpDatagramProcessorImpl(Mailbox* mailbox);

    // It is not read before restartUdpListener.
    void replaceSocket(std::shared_ptr<UdpSocket> socket, const HostPort& hostPort);
    void restartUdpListener(const HostPort& hostPort);
    UdpConnectionPool& connections() { return m_connections; }

private:
    using NetworkMessage = client_server_protocol::NetworkMessage;

    void onReadyRead();
    void process(const UdpSocket::Received& received);
    void handle(const NetworkMessage& message, UdpConnection* sender);
    template<class Event, class Frame>
    void relay(const Frame& frame, qint64 roomId, UdpConnection* sender);
    qint32 ssrcOf(UdpConnection* sender, qint64 roomId);
    void send(const NetworkMessage& message, std::span<UdpConnection* const> receivers);

    Mailbox* const m_mailbox;
    UdpConnectionPool m_connections;
    qint32 m_lastSsrc = 0;

    HostPort m_hostPort;
    std::shared_ptr<UdpSocket> m_socket;
    QSocketNotifier m_notifier{QSocketNotifier::Read, this};

    NetworkMessageStatistician m_statistician{this};

    // One for all senders: the address on a datagram can be forged.
    LogBudget m_logBudget{"UDP datagrams"};
};
