/*
 * Quits the application once the pool has had no connection for the whole idle timeout. Both
 * signals of the pool lead to checkConnections, which starts or stops a single-shot timer. Whether
 * that timer runs is the only record of the idle state.
 */
#include "server/TarnelServerIdleDetector.h"

#include "network/TcpConnectionPool.h"

#include <QCoreApplication>

namespace {

constexpr qint64 MillisPerSecond = 1000;

} // namespace

TarnelServerIdleDetector::TarnelServerIdleDetector(int idleTimeoutInSeconds,
                                                   const TcpConnectionPool* connections, QObject* parent)
    : QObject(parent),
      m_connections(connections)
{
    connect(connections, &TcpConnectionPool::connectionCreated, this,
            &TarnelServerIdleDetector::checkConnections);
    connect(connections, &TcpConnectionPool::connectionDestroyed, this,
            &TarnelServerIdleDetector::checkConnections);

    m_timer.setSingleShot(true);
    m_timer.setInterval(idleTimeoutInSeconds * MillisPerSecond);
    connect(&m_timer, &GreenTimer::timeout, this, &TarnelServerIdleDetector::onIdleTimeout);
    // A server that starts without connections is idle from the beginning, and no signal would
    // tell of that.
    checkConnections();
}

void TarnelServerIdleDetector::checkConnections()
{
    const bool isIdle = m_connections->connectionCount() == 0;
    // The timer already fits the state. When a second client joins a first, the count goes from 1
    // to 2, the timer is stopped already, and nothing is done. A countdown under way is not
    // started afresh either.
    if (isIdle == m_timer.isActive())
        return;

    if (isIdle) {
        m_timer.start();
        qDebug() << "Idle timeout is set to" << m_timer.interval() / MillisPerSecond << "seconds.";
    } else {
        m_timer.stop();
        qDebug() << "Idle timeout canceled by incoming connection.";
    }
}

void TarnelServerIdleDetector::onIdleTimeout()
{
    qInfo() << "Quit by idle timeout";
    QCoreApplication::quit();
}
