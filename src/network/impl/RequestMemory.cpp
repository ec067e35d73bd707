/*
 * Grants room in the order of a sorted map, whose front alone is looked at: while the first
 * request does not fit, none behind it is served. Asking and giving back both end in serve(),
 * under the line's mutex.
 */
#include "network/impl/RequestMemory.h"

#include <QDeadlineTimer>
#include <QScopeGuard>

// A megabyte lets pass whoever asks within the next tenth of a second.
constexpr qint64 BytesPerMs = 10'000;

void RequestMemory::askForRoom(qint64 size, OnRoom onRoom)
{
    const std::lock_guard lock(m_line->m_mutex);
    if (m_line->m_isClosed)
        return;
    const qint64 counted = std::min(size, m_line->m_limit / 3 * 2);
    // Asked at 0 ms, 5,000,000 bytes stand at 500, behind 1,000,000 bytes asked for at 300, which
    // stand at 400.
    const qint64 place = QDeadlineTimer::current().deadline() + counted / BytesPerMs;
    m_line->m_waiting.emplace(place, Line::Waiting{counted, std::move(onRoom)});
    m_line->serve();
}

void RequestMemory::setLimit(qint64 byteCount)
{
    const std::lock_guard lock(m_line->m_mutex);
    m_line->m_limit = byteCount;
}

void RequestMemory::close()
{
    const std::lock_guard lock(m_line->m_mutex);
    m_line->m_isClosed = true;
    m_line->m_waiting.clear();
}

// The caller has locked the line.
void RequestMemory::Line::serve()
{
    while (!m_waiting.empty() && m_usedSize + m_waiting.begin()->second.m_size <= m_limit) {
        // Taken out and counted before the callback, which may give the room back at once and so
        // enter serve() again.
        const auto next = m_waiting.extract(m_waiting.begin());
        const qint64 size = next.mapped().m_size;
        m_usedSize += size;
        const auto giveBack = [line = shared_from_this(), size] {
            const std::lock_guard lock(line->m_mutex);
            line->m_usedSize -= size;
            line->serve();
        };
        next.mapped().m_onRoom(std::make_shared<QScopeGuard<decltype(giveBack)>>(giveBack));
    }
}
