#include "network/impl/FrameWriter.h"

#include <QSslSocket>

namespace {

constexpr qint64 PortionSize = 256 * 1024;

// So much is encrypted at a time, and no more, since a socket keeps the largest buffer that it has ever
// needed. Smaller steps would cost video and downloads a fifth of their speed.
constexpr qint64 StepSize = 64 * 1024;

// Small frames are joined up to the size of a TLS record; apart they would take several times their size. One
// that others hold too, such as an event on its way to a thousand clients, stays as it is and costs nothing.
constexpr qsizetype MaxJoinedSize = 16 * 1024;

constexpr qint64 MaxSmallAnswerSize = 64 * 1024;

} // namespace

void FrameWriter::Unwritten::add(const Frame& frame)
{
    m_frames.enqueue(frame);
    m_totalSize += frame.m_size;
}

void FrameWriter::Unwritten::removeUpTo(qint64 writtenSize)
{
    while (!m_frames.isEmpty() && m_frames.head().m_end <= writtenSize)
        m_totalSize -= m_frames.dequeue().m_size;
}

bool FrameWriter::hasRoomFor(qint64 size, Kind kind) const
{
    const bool fits = backlogSize() + size <= MaxBacklogSize;
    switch (kind) {
    case Kind::Answer:
        return fits || size <= MaxSmallAnswerSize;
    case Kind::Event:
        return fits;
    case Kind::Video:
        return fits && videoSizeBesideLargest(size) <= MaxVideoBacklogSize;
    case Kind::VideoKeyFrame:
        return fits && videoSizeBesideLargest(size) <= MaxVideoBacklogSizeForKeyFrame;
    case Kind::Vital:
        return true;
    }
    return false;
}

// With the new picture, which may be the largest itself.
qint64 FrameWriter::videoSizeBesideLargest(qint64 newSize) const
{
    qint64 size = m_unwrittenVideo.m_totalSize + newSize;
    if (!m_unwrittenVideo.m_frames.isEmpty()) {
        const Unwritten::Frame& first = m_unwrittenVideo.m_frames.head();
        size -= first.m_size - restOf(first);
    }
    return size - std::max(newSize, restOf(m_largestPicture));
}

// What the socket has not yet got.
qint64 FrameWriter::restOf(const Unwritten::Frame& frame) const
{
    return std::clamp<qint64>(frame.m_end - writtenSize(), 0, frame.m_size);
}

bool FrameWriter::tryAppend(const WaitingFrame& frame, Kind kind)
{
    // After a burst of pictures the socket may be ready for more, which makes room here.
    if (isVideo(kind) && !hasRoomFor(frame.size(), kind))
        flush();

    const bool hasRoom = hasRoomFor(frame.size(), kind);
    if (hasRoom)
        append(frame, kind);
    return hasRoom;
}

void FrameWriter::append(const WaitingFrame& frame, Kind kind)
{
    if (isEmpty() || !m_outBuffer.last().tryJoin(frame, MaxJoinedSize))
        m_outBuffer.append(frame);
    m_appendedSize += frame.size();
    m_unwrittenSize += frame.size();
    if (kind == Kind::Answer)
        m_unwrittenAnswers.add({m_appendedSize, frame.size()});
    if (isVideo(kind)) {
        const Unwritten::Frame picture{m_appendedSize, frame.size()};
        m_unwrittenVideo.add(picture);
        if (picture.m_size >= restOf(m_largestPicture))
            m_largestPicture = picture;
    }
}

void FrameWriter::flush()
{
    const qint64 room = PortionSize - socketBacklogSize();
    qint64 total = 0;
    while (!isEmpty() && total < room && m_socket->state() == QAbstractSocket::ConnectedState) {
        WaitingFrame& first = m_outBuffer.first();
        const qint64 rest = first.size() - m_writtenOfFirst;
        const QByteArrayView step =
            first.read(m_writtenOfFirst, std::min<qint64>({rest, room - total, StepSize}));
        if (step.isNull()) {
            qCritical() << "An answer cannot be read back; peer:" << m_socket->peerAddress();
            return m_socket->abort();
        }
        const qint64 written = m_socket->write(step.data(), step.size());
        if (written <= 0) {
            qCritical() << "QTcpSocket write error; peer:" << m_socket->peerAddress();
            break;
        }
        total += written;
        m_writtenOfFirst += written;
        if (written == rest) {
            m_outBuffer.removeFirst();
            m_writtenOfFirst = 0;
        }
        if (m_socket->bytesToWrite() >= StepSize)
            m_socket->flush();
    }
    m_unwrittenSize -= total;
    m_unwrittenAnswers.removeUpTo(writtenSize());
    m_unwrittenVideo.removeUpTo(writtenSize());
    if (m_socket->bytesToWrite() > 0)
        m_socket->flush();
}

qint64 FrameWriter::socketBacklogSize() const
{
    return m_socket->bytesToWrite() + m_socket->encryptedBytesToWrite();
}
