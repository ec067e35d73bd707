#include "network/udp/impl/UdpSocket.h"

#include "network/NetworkUtil.h"

#include <QUdpSocket>
#include <QVariant>

#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr size_t BatchSize = 32;
constexpr size_t MaxDatagramSize = 64 * 1024;

// For bursts, and for the moments in which the thread does not run. The system cuts it down to its own limit.
constexpr int SocketBufferSize = 4 * 1024 * 1024;

// Room for the address, and for the hop limit, which Qt asks the system for as well.
constexpr size_t ControlSize = CMSG_SPACE(sizeof(in6_pktinfo)) + CMSG_SPACE(sizeof(int));

template<class Info>
Info contentOf(const cmsghdr* control)
{
    Info info;
    std::memcpy(&info, CMSG_DATA(control), sizeof info);
    return info;
}

// Without the interface: the way back is for the system to choose.
decltype(UdpRoute::m_server) serverAddressOf(msghdr* header)
{
    for (cmsghdr* control = CMSG_FIRSTHDR(header); control; control = CMSG_NXTHDR(header, control)) {
        if (control->cmsg_level == IPPROTO_IP && control->cmsg_type == IP_PKTINFO)
            return in_pktinfo{0, contentOf<in_pktinfo>(control).ipi_spec_dst, {}};
        if (control->cmsg_level == IPPROTO_IPV6 && control->cmsg_type == IPV6_PKTINFO)
            return in6_pktinfo{contentOf<in6_pktinfo>(control).ipi6_addr, 0};
    }
    return {};
}

template<class Info>
void setControl(msghdr* header, int level, int type, const Info& info)
{
    auto* control = static_cast<cmsghdr*>(header->msg_control);
    control->cmsg_level = level;
    control->cmsg_type = type;
    control->cmsg_len = CMSG_LEN(sizeof info);
    std::memcpy(CMSG_DATA(control), &info, sizeof info);
    header->msg_controllen = CMSG_SPACE(sizeof info);
}

void setServerAddress(msghdr* header, const UdpRoute& route)
{
    header->msg_controllen = 0;
    if (const auto* info = std::get_if<in_pktinfo>(&route.m_server))
        setControl(header, IPPROTO_IP, IP_PKTINFO, *info);
    if (const auto* info = std::get_if<in6_pktinfo>(&route.m_server))
        setControl(header, IPPROTO_IPV6, IPV6_PKTINFO, *info);
}

void logSocketError(int code)
{
    qCritical() << "UdpListener socket error:"
                << (code == EMSGSIZE ? QAbstractSocket::DatagramTooLargeError : QAbstractSocket::NetworkError)
                << qt_error_string(code);
}

} // namespace

// The headers for one system call, and what they point to.
struct UdpSocket::Batch
{
    struct Slot
    {
        iovec m_bytes;
        sockaddr_in6 m_client;
        alignas(cmsghdr) char m_control[ControlSize];
    };

    msghdr* prepare(size_t index, const char* bytes, size_t size)
    {
        Slot& slot = m_slots[index];
        slot.m_bytes = {const_cast<char*>(bytes), size};
        m_headers[index].msg_hdr = {
            &slot.m_client, sizeof slot.m_client, &slot.m_bytes, 1, slot.m_control, ControlSize, 0};
        return &m_headers[index].msg_hdr;
    }

    mmsghdr m_headers[BatchSize];
    Slot m_slots[BatchSize];
};

std::unique_ptr<UdpSocket> UdpSocket::bind(const HostPort& hostPort)
{
    // Qt sets the socket up, so that an address means the same here as for the TCP port.
    const QHostAddress address = NetworkUtil::listenAddress(hostPort.m_host);
    QUdpSocket socket;
    if (address.isNull() || !socket.bind(address, hostPort.m_port, QAbstractSocket::ShareAddress))
        return nullptr;
    socket.setSocketOption(QAbstractSocket::ReceiveBufferSizeSocketOption, SocketBufferSize);
    socket.setSocketOption(QAbstractSocket::SendBufferSizeSocketOption, SocketBufferSize);
    const int descriptor = fcntl(int(socket.socketDescriptor()), F_DUPFD_CLOEXEC, 0);
    return std::unique_ptr<UdpSocket>(descriptor < 0 ? nullptr : new UdpSocket(descriptor));
}

UdpSocket::UdpSocket(int descriptor)
    : m_descriptor(descriptor),
      m_incoming(std::make_unique<Batch>()),
      m_incomingBytes(std::make_unique_for_overwrite<char[]>(BatchSize * MaxDatagramSize)),
      m_outgoing(std::make_unique<Batch>())
{
}

UdpSocket::~UdpSocket()
{
    close(m_descriptor);
}

std::span<const UdpSocket::Received> UdpSocket::receive()
{
    for (size_t i = 0; i < BatchSize; ++i)
        m_incoming->prepare(i, &m_incomingBytes[i * MaxDatagramSize], MaxDatagramSize);
    const int count = recvmmsg(m_descriptor, m_incoming->m_headers, BatchSize, MSG_DONTWAIT, nullptr);
    if (count < 0 && errno != EAGAIN)
        logSocketError(errno);

    m_received.clear();
    for (int i = 0; i < count; ++i) {
        auto& [header, size] = m_incoming->m_headers[i];
        const UdpRoute route{m_incoming->m_slots[i].m_client, header.msg_namelen, serverAddressOf(&header)};
        m_received.push_back({QByteArrayView(&m_incomingBytes[i * MaxDatagramSize], size), route});
    }
    return m_received;
}

void UdpSocket::send(QByteArray bytes, const UdpRoute& route)
{
    const size_t index = m_unsent.size();
    const QByteArray& kept = m_unsent.emplace_back(std::move(bytes));
    msghdr* header = m_outgoing->prepare(index, kept.data(), kept.size());
    m_outgoing->m_slots[index].m_client = route.m_client;
    header->msg_namelen = route.m_clientSize;
    setServerAddress(header, route);
    if (m_unsent.size() == BatchSize)
        flush();
}

void UdpSocket::flush()
{
    for (size_t next = 0; next < m_unsent.size();) {
        const int count =
            sendmmsg(m_descriptor, &m_outgoing->m_headers[next], m_unsent.size() - next, MSG_DONTWAIT);
        if (count < 0)
            logSocketError(errno);
        next += std::max(count, 1);
    }
    m_unsent.clear();
}
