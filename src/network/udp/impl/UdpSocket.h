// A UDP socket that receives and sends by the batch. QUdpSocket makes three system calls for each datagram
// that it reads, which is as much as all other work on a frame of a call.
#pragma once

#include "common/HostPort.h"

#include <QByteArray>

#include <netinet/in.h>

#include <memory>
#include <span>
#include <variant>
#include <vector>

// The way between the server and a client.
struct UdpRoute
{
    bool isNull() const { return m_clientSize == 0; }

    sockaddr_in6 m_client{}; // or a sockaddr_in
    socklen_t m_clientSize = 0;

    // The server's address that the client has used; his router lets no answer from another one in.
    std::variant<std::monostate, in_pktinfo, in6_pktinfo> m_server;
};

class UdpSocket
{
public:
    struct Received
    {
        QByteArrayView m_bytes;
        UdpRoute m_route;
    };

    // Nullptr if the port cannot be had.
    static std::unique_ptr<UdpSocket> bind(const HostPort& hostPort);
    ~UdpSocket();
    Q_DISABLE_COPY_MOVE(UdpSocket)

    int descriptor() const { return m_descriptor; }

    // Some of the datagrams that wait, valid until the next call.
    std::span<const Received> receive();

    // A datagram goes out with its batch, at the latest in flush. One that the system refuses is logged and
    // lost.
    void send(QByteArray bytes, const UdpRoute& route);
    void flush();

private:
    struct Batch;

    explicit UdpSocket(int descriptor);

    const int m_descriptor;
    const std::unique_ptr<Batch> m_incoming;
    const std::unique_ptr<char[]> m_incomingBytes;
    std::vector<Received> m_received;
    const std::unique_ptr<Batch> m_outgoing;
    std::vector<QByteArray> m_unsent;
};
