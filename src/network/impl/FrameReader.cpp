#include "network/impl/FrameReader.h"

namespace {

// More bytes than these that belong to no frame are dropped: they would be searched for one again at every
// arrival. So few are kept for the log to say how many there were.
constexpr qsizetype MaxKeptGarbageSize = 4096;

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

    // An idle connection does not keep the room that its largest frame has needed.
    if (m_inBuffer.isEmpty())
        m_inBuffer = QByteArray();
    return frame;
}

void FrameReader::dropBytesWithoutSignature()
{
    // The last bytes may be the beginning of a signature.
    if (m_inBuffer.size() > MaxKeptGarbageSize && !m_inBuffer.startsWith(DataFrame::DataFrameSignature))
        m_inBuffer = m_inBuffer.last(DataFrame::SignatureSize - 1);
}
