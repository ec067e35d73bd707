// The traffic of one connection, for the line that is logged at its end.
#pragma once

#include <QElapsedTimer>
#include <QHostAddress>

class TcpSocketWorkerStats
{
public:
    explicit TcpSocketWorkerStats(const QHostAddress& peerAddress);

    const QHostAddress& peerAddress() const { return m_peerAddress; }

    void onDataSent(qint64 size) { m_bytesSent += size; }
    void onDataReceived(qint64 size);
    qint64 millisSinceDataReceived() const { return m_uptime.elapsed() - m_uptimeAtLastDataMs; }

    QString toStringForLog() const;

private:
    QHostAddress m_peerAddress;
    QElapsedTimer m_uptime;
    qint64 m_uptimeAtLastDataMs = 0;
    qint64 m_bytesSent = 0;
    qint64 m_bytesReceived = 0;
};
