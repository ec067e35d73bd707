#include "network/impl/RequestMemory.h"

#include <QScopeGuard>

void RequestMemory::askForRoom(qint64 size, OnRoom onRoom)
{
    const QMutexLocker lock(&m_line->m_mutex);
    if (m_line->m_isClosed)
        return;
    m_line->m_waiting.emplace(std::min(size, m_line->m_limit / 3 * 2), std::move(onRoom));
    m_line->serve();
}

void RequestMemory::setLimit(qint64 byteCount)
{
    const QMutexLocker lock(&m_line->m_mutex);
    m_line->m_limit = byteCount;
}

void RequestMemory::close()
{
    const QMutexLocker lock(&m_line->m_mutex);
    m_line->m_isClosed = true;
    m_line->m_waiting.clear();
}

// The caller has locked the line.
void RequestMemory::Line::serve()
{
    while (!m_waiting.empty() && m_usedSize + m_waiting.begin()->first <= m_limit) {
        const auto next = m_waiting.extract(m_waiting.begin());
        const qint64 size = next.key();
        m_usedSize += size;
        const auto giveBack = [line = shared_from_this(), size] {
            const QMutexLocker lock(&line->m_mutex);
            line->m_usedSize -= size;
            line->serve();
        };
        next.mapped()(std::make_shared<QScopeGuard<decltype(giveBack)>>(giveBack));
    }
}
