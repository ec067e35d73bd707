#include "network/impl/WaitingFrame.h"

WaitingFrame::Room::Room(qint64 limit) : m_limit(limit)
{
    std::ranges::generate(m_files, [] { return std::make_shared<BlockFile>(); });
}

WaitingFrame WaitingFrame::ofAnswer(const QByteArray& bytes, const std::shared_ptr<Room>& room)
{
    WaitingFrame frame(bytes);
    const qint64 size = bytes.size();
    if (size <= SmallAnswerSize)
        return frame;

    if ((room->m_usedSize += size) <= room->m_limit) {
        frame.m_share = std::shared_ptr<void>(nullptr, [room, size](void*) { room->m_usedSize -= size; });
        return frame;
    }
    room->m_usedSize -= size;
    frame.m_block = room->m_files[room->m_writeCount++ % room->m_files.size()]->write(bytes);
    if (frame.m_block)
        frame.m_bytes.clear();
    return frame; // without space on the disk it stays in memory
}

QByteArrayView WaitingFrame::read(qsizetype position, qsizetype size)
{
    if (!m_block)
        return QByteArrayView(m_bytes).sliced(position, size);
    m_bytes.resize(size);
    return m_block->read(position, m_bytes.data(), size) ? QByteArrayView(m_bytes) : QByteArrayView();
}

bool WaitingFrame::tryJoin(const WaitingFrame& next, qsizetype maxSize)
{
    const bool isPossible = !m_block && !next.m_block && m_bytes.isDetached();
    if (!isPossible || size() + next.size() > maxSize)
        return false;
    m_bytes += next.m_bytes;
    return true;
}
