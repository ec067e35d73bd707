#include "network/impl/TcpSocketWorkerStats.h"

#include "common/DataSizeFormatter.h"
#include "common/TimeUtil.h"

TcpSocketWorkerStats::TcpSocketWorkerStats(const QHostAddress& peerAddress) : m_peerAddress(peerAddress)
{
    m_uptime.start();
}

void TcpSocketWorkerStats::onDataReceived(qint64 size)
{
    m_bytesReceived += size;
    m_uptimeAtLastDataMs = m_uptime.elapsed();
}

QString TcpSocketWorkerStats::toStringForLog() const
{
    return QString("Peer: %1, Uptime: %2, Sent: %3, Received: %4")
        .arg(m_peerAddress.toString(), TimeUtil::formatUptime(m_uptime.elapsed()),
             DataSizeFormatter::format(m_bytesSent), DataSizeFormatter::format(m_bytesReceived));
}
