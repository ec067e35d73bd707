// Keeps all threads of the pool busy, so that what the server has it do stays undone until release().
//
//     BlockedPool pool;
//     client.send(request);
//     ... // others are served
//     pool.release();
#pragma once

#include <QThreadPool>

#include <latch>
#include <memory>

class BlockedPool
{
public:
    BlockedPool()
    {
        QThreadPool* pool = QThreadPool::globalInstance();
        // A thread may begin when the test is over.
        for (int i = 0; i < pool->maxThreadCount(); ++i)
            pool->start([end = m_end] { end->wait(); });
    }
    ~BlockedPool() { release(); }
    Q_DISABLE_COPY_MOVE(BlockedPool)

    void release()
    {
        if (std::exchange(m_isBlocked, false))
            m_end->count_down();
    }

private:
    const std::shared_ptr<std::latch> m_end = std::make_shared<std::latch>(1);
    bool m_isBlocked = true;
};
