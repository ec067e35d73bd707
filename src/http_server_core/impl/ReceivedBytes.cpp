/*
 * A queue of bytes in one array: taking only moves an offset forward, and what lies before it is
 * dropped at the next append or release.
 */
#include "http_server_core/impl/ReceivedBytes.h"

#include <utility>

namespace http_server_core_impl {

void ReceivedBytes::append(const QByteArray& bytes)
{
    if (bytes.isEmpty())
        return;
    releaseIfEmpty();
    m_bytes.remove(0, std::exchange(m_taken, 0));
    m_bytes += bytes;
}

QByteArrayView ReceivedBytes::take(qsizetype size)
{
    const QByteArrayView taken = view().first(size);
    m_taken += size;
    return taken;
}

Progress ReceivedBytes::takeLine(qsizetype maxSize, QByteArrayView* line)
{
    const QByteArrayView candidate = view().first(qMin(view().size(), maxSize));
    const qsizetype end = candidate.indexOf('\n');
    // The LF counts towards maxSize: with 5, five bytes without one fail, while four are
    // Incomplete and stay untaken.
    if (end < 0)
        return candidate.size() == maxSize ? Progress::Failed : Progress::Incomplete;
    *line = take(end + 1);
    return Progress::Complete;
}

void ReceivedBytes::releaseIfEmpty()
{
    if (isEmpty())
        *this = {};
}

} // namespace http_server_core_impl
