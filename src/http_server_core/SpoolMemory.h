// Keeps count of the memory that is taken by what one server has received from its clients and has ready for
// them. For use from all threads.
#pragma once

#include <QtGlobal>

#include <algorithm>
#include <atomic>
#include <memory>

struct SpoolMemory
{
    explicit SpoolMemory(qint64 size) : m_size(size) {}

    const qint64 m_size;
    std::atomic<qint64> m_usedSize = 0;
};

// What one request or answer has taken. Its first bytes are not counted, so that a few who use up the rest
// cannot keep everybody else from logging in or posting a message.
class SpoolMemoryShare
{
public:
    static constexpr qint64 UncountedBytes = 64 << 10;

    explicit SpoolMemoryShare(std::shared_ptr<SpoolMemory> memory) : m_memory(std::move(memory)) {}
    ~SpoolMemoryShare() { m_memory->m_usedSize -= counted(m_bytes); }
    Q_DISABLE_COPY_MOVE(SpoolMemoryShare)

    // False if there is not so much left.
    [[nodiscard]] bool grow(qint64 bytes) { return growWithin(m_memory->m_size, bytes); }

    // For what can lie on the disk as well. It leaves most of the memory to what cannot.
    [[nodiscard]] bool growIfEasy(qint64 bytes) { return growWithin(m_memory->m_size / 4, bytes); }

    void shrink(qint64 bytes)
    {
        m_memory->m_usedSize -= counted(m_bytes) - counted(m_bytes - bytes);
        m_bytes -= bytes;
    }

private:
    bool growWithin(qint64 limit, qint64 bytes)
    {
        const qint64 needed = counted(m_bytes + bytes) - counted(m_bytes);
        if (needed > 0 && (m_memory->m_usedSize += needed) > limit) {
            m_memory->m_usedSize -= needed;
            return false;
        }
        m_bytes += bytes;
        return true;
    }

    static qint64 counted(qint64 bytes) { return std::max<qint64>(bytes - UncountedBytes, 0); }

    const std::shared_ptr<SpoolMemory> m_memory;
    qint64 m_bytes = 0;
};
