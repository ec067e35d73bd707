// Keeps count of the memory that the bodies of all requests of one server take.
#pragma once

#include <QtGlobal>

#include <algorithm>

namespace http_server_core_impl {

struct BodyMemory
{
    qint64 m_bytesLeft;
};

// What one body has taken. Its first bytes are not counted, so that a few who use up the rest cannot keep
// everybody else from logging in or posting a message.
class BodyMemoryShare
{
public:
    static constexpr qint64 UncountedBytes = 64 << 10;

    explicit BodyMemoryShare(BodyMemory* memory) : m_memory(memory) {}
    ~BodyMemoryShare() { m_memory->m_bytesLeft += counted(m_bytes); }

    [[nodiscard]] bool grow(qint64 bytes)
    {
        const qint64 needed = counted(m_bytes + bytes) - counted(m_bytes);
        if (needed > m_memory->m_bytesLeft)
            return false;
        m_memory->m_bytesLeft -= needed;
        m_bytes += bytes;
        return true;
    }

private:
    Q_DISABLE_COPY_MOVE(BodyMemoryShare)

    static qint64 counted(qint64 bytes) { return std::max<qint64>(bytes - UncountedBytes, 0); }

    BodyMemory* const m_memory;
    qint64 m_bytes = 0;
};

} // namespace http_server_core_impl
