#include "network/impl/TcpSocketWorkerThreadPool.h"

TcpSocketWorkerThreadPool::TcpSocketWorkerThreadPool(const QString& threadName)
{
    for (int i = 0; i < QThread::idealThreadCount(); ++i)
        m_threads.push_back(std::make_unique<TcpSocketWorkerThread>(threadName, &m_mainMailbox));
}
