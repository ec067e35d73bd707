// One thread for each processor, handed out in turns, and the mailbox through which they all reach the main
// thread. What is still in that mailbox when the pool goes is dropped.
#pragma once

#include "network/impl/TcpSocketWorkerThread.h"

#include <memory>
#include <vector>

class TcpSocketWorkerThreadPool
{
public:
    // The threads start at once: later there might be no descriptor left for their event loops.
    explicit TcpSocketWorkerThreadPool(const QString& threadName);

    TcpSocketWorkerThread* nextThread() { return m_threads[m_useCount++ % m_threads.size()].get(); }

private:
    // For how long the main thread goes on with a crowd's messages in one pass. If it has written, the pass
    // ends in a commit, which costs as much as a hundred messages.
    static constexpr int MaxMainDeliveryMs = 5;

    Mailbox m_mainMailbox{MaxMainDeliveryMs};
    std::vector<std::unique_ptr<TcpSocketWorkerThread>> m_threads;
    size_t m_useCount = 0;
};
