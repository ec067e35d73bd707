// What all clients that have not logged in may make the server hold, together. Each connection has limits of
// its own, but anybody can open thousands. For use from all worker threads.
#pragma once

#include <QtGlobal>

#include <atomic>

class StrangerMemory
{
public:
    // More than a client needs to log in. So much is always granted.
    static constexpr qint64 HarmlessSize = 128 * 1024;

    // One connection's part, given back at its destruction.
    class Share
    {
    public:
        explicit Share(StrangerMemory* memory) : m_memory(memory) {}
        ~Share() { m_memory->m_usedSize -= m_size; }
        Q_DISABLE_COPY_MOVE(Share)

        // False if it has grown, and by more than was left.
        [[nodiscard]] bool resize(qint64 size);

    private:
        StrangerMemory* const m_memory;
        qint64 m_size = 0;
    };

    void setLimit(qint64 limit) { m_limit = limit; }

private:
    std::atomic<qint64> m_limit = 256 * 1024 * 1024;
    std::atomic<qint64> m_usedSize = 0;
};
