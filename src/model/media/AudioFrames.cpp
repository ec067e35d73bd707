#include "model/media/AudioFrames.h"

#include "serialization/ByteArrayCodec.h"

namespace {

// In the first byte of an Opus packet, its table of contents (RFC 6716).
constexpr char OpusStereoFlag = 0x04;

// How every older frame begins. Readers look at the first byte only; 0xbb80 is the sampling rate.
constexpr char OldFramePreamble[] = {0x01, 0x01, char(0x80), char(0xbb), 0x01, 0x0a, 0x00};
constexpr qsizetype OldFrameHeaderSize = sizeof(OldFramePreamble) + 2 * sizeof(qint64);

} // namespace

int TarnelAudioFrame::channelCount() const
{
    if (m_isNull || m_encodedData.isEmpty())
        return 0;
    return m_encodedData.front() & OpusStereoFlag ? 2 : 1;
}

QString TarnelAudioFrame::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_encodedData.size()))
        .append(LOG_PAIR(m_rtpSequenceNumber))
        .append(LOG_PAIR(m_rtpTimestamp))
        .toString();
}

QByteArray OldTarnelAudioFrame::toByteArray() const
{
    if (m_isNull)
        return {};
    ByteArrayWriter writer;
    writer.writeRawData(OldFramePreamble, sizeof(OldFramePreamble));
    writer.writeInt64(m_timestampUtcMillis);
    writer.writeInt64(m_sequenceNumber);
    writer.writeByteArray(m_encodedData);
    return writer.bytes();
}

bool OldTarnelAudioFrame::fromByteArray(const QByteArray& bytes, OldTarnelAudioFrame* frame)
{
    if (bytes.isEmpty()) {
        *frame = {};
        return true;
    }
    if (bytes.size() < OldFrameHeaderSize || bytes.front() != OldFramePreamble[0])
        return false;

    ByteArrayReader reader(&bytes);
    reader.seek(sizeof(OldFramePreamble));
    const qint64 timestampUtcMillis = reader.readInt64();
    const qint64 sequenceNumber = reader.readInt64();
    *frame = of(reader.readRemaining(), sequenceNumber, timestampUtcMillis);
    return true;
}

QString OldTarnelAudioFrame::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_encodedData.size()))
        .append(LOG_PAIR(m_sequenceNumber))
        .append(LOG_PAIR(m_timestampUtcMillis))
        .toString();
}
