#include "network/impl/FrameReader.h"

#include <QtEndian>

namespace {

// More bytes than these that belong to no frame are dropped: they would be searched for one again at every
// arrival. So few are kept for the log to say how many there were.
constexpr qsizetype MaxKeptGarbageSize = 4096;

// The next megabyte of an upload finds the room that the last has needed.
constexpr qsizetype MaxSpareSize = 2 * 1024 * 1024;

} // namespace

DataFrame FrameReader::takeFrame()
{
    const qsizetype sizeAtFirst = m_inBuffer.size();

    // A null frame that made the buffer shrink may have been a damaged one, with others behind it.
    DataFrame frame;
    qsizetype sizeBefore = 0;
    while (frame.isNull() && m_inBuffer.size() != sizeBefore) {
        sizeBefore = m_inBuffer.size();
        frame = DataFrame::readFrom(&m_inBuffer, DataFrame::MaxPayloadSize);
    }

    if (frame.isNull()) {
        dropBytesWithoutSignature();
        m_garbageSize += sizeAtFirst - m_inBuffer.size();
    } else {
        m_garbageSize = 0;
    }

    // A connection does not keep the room that its largest frame has needed.
    if (m_inBuffer.isEmpty())
        m_inBuffer = QByteArray();
    else if (!frame.isNull() && m_inBuffer.capacity() - m_inBuffer.size() > MaxSpareSize)
        m_inBuffer.squeeze();
    return frame;
}

qint64 FrameReader::awaitedSize() const
{
    if (m_inBuffer.size() < DataFrame::HeaderSize || !m_inBuffer.startsWith(DataFrame::DataFrameSignature))
        return 0;
    return qFromLittleEndian<qint32>(m_inBuffer.constData() + DataFrame::SignatureSize);
}

void FrameReader::reserveAwaited()
{
    constexpr qsizetype MaxSizeOfNext = 128 * 1024; // comes with the last bytes
    m_inBuffer.reserve(DataFrame::HeaderSize + awaitedSize() + MaxSizeOfNext);
}

void FrameReader::dropBytesWithoutSignature()
{
    // The last bytes may be the beginning of a signature.
    if (m_inBuffer.size() > MaxKeptGarbageSize && !m_inBuffer.startsWith(DataFrame::DataFrameSignature))
        m_inBuffer = m_inBuffer.last(DataFrame::SignatureSize - 1);
}
