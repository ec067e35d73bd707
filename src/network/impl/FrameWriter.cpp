#include "network/impl/FrameWriter.h"

#include "serialization/DataFrame.h"

#include <QSslSocket>

namespace {

constexpr qint64 PortionSize = 256 * 1024;

// A socket keeps the largest buffer that it has needed for as long as it lives, so no more is encrypted at a
// time. Smaller steps would cost video and downloads a fifth of their speed.
constexpr qint64 StepSize = 64 * 1024;

// Small frames are joined up to the size of a TLS record; apart they would take several times their size. One
// that others hold too, such as an event on its way to a thousand clients, stays as it is and costs nothing.
constexpr qsizetype MaxJoinedSize = 16 * 1024;

} // namespace

void FrameWriter::append(const QByteArray& frame, Kind kind)
{
    if (backlogSize() + frame.size() > (kind == Kind::Video ? MaxBacklogSizeForVideo : MaxBacklogSize)) {
        qCritical() << "Unable to send networkMessage to client because m_outBuffer is full.";
        return;
    }
    if (frame.size() > DataFrame::HeaderSize + DataFrame::MaxPayloadSize) {
        qCritical() << "Unable to send networkMessage to client because it exceeds the frame limit; bytes:"
                    << frame.size();
        return;
    }

    if (!isEmpty() && m_outBuffer.constLast().isDetached()
        && m_outBuffer.constLast().size() + frame.size() <= MaxJoinedSize)
        m_outBuffer.last() += frame;
    else
        m_outBuffer.append(frame);
    m_totalSize += frame.size();
    m_unwrittenSize += frame.size();
    if (kind == Kind::Answer) {
        m_unwrittenAnswers.enqueue({m_totalSize, frame.size()});
        m_unwrittenAnswerSize += frame.size();
    }
}

qint64 FrameWriter::flush()
{
    const qint64 room = PortionSize - socketBacklogSize();
    qint64 total = 0;
    while (!isEmpty() && total < room && m_socket->state() == QAbstractSocket::ConnectedState) {
        const QByteArrayView rest = QByteArrayView(m_outBuffer.first()).sliced(m_writtenOfFirst);
        const qint64 written =
            m_socket->write(rest.data(), std::min<qint64>({rest.size(), room - total, StepSize}));
        if (written <= 0) {
            qCritical() << "QTcpSocket write error; peer:" << m_socket->peerAddress();
            break;
        }
        total += written;
        m_writtenOfFirst += written;
        if (written == rest.size()) {
            m_outBuffer.removeFirst();
            m_writtenOfFirst = 0;
        }
        if (m_socket->bytesToWrite() >= StepSize)
            m_socket->flush();
    }
    m_unwrittenSize -= total;
    while (!m_unwrittenAnswers.isEmpty() && m_unwrittenAnswers.head().m_end <= m_totalSize - m_unwrittenSize)
        m_unwrittenAnswerSize -= m_unwrittenAnswers.dequeue().m_size;
    if (m_socket->bytesToWrite() > 0)
        m_socket->flush();
    return total;
}

qint64 FrameWriter::socketBacklogSize() const
{
    return m_socket->bytesToWrite() + m_socket->encryptedBytesToWrite();
}
