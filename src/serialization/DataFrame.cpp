#include "serialization/DataFrame.h"

#include <QDebug>
#include <QtEndian>

#include <array>

namespace {

constexpr int LengthOffset = DataFrame::SignatureSize;
constexpr int ChecksumOffset = LengthOffset + sizeof(qint32);

// A buffer full of signatures holds a million faults, and must not become a million log lines.
constexpr int MaxComplaintsPerCall = 8;

constexpr quint32 ChecksumFactor = 31;
constexpr int ChecksumBlockSize = 32;

// The factor to the power of 32, 31, ... 0.
constexpr std::array<quint32, ChecksumBlockSize + 1> checksumWeights = [] {
    std::array<quint32, ChecksumBlockSize + 1> weights{};
    weights.back() = 1;
    for (int i = ChecksumBlockSize; i > 0; --i)
        weights[i - 1] = weights[i] * ChecksumFactor;
    return weights;
}();

// h = h * 31 + byte, the bytes taken as signed. A block at a time, no product waits for the one before it.
// Every byte of every file passes here, so it is compiled a second time for processors with wider registers.
// The choice is made before the thread sanitizer is ready for it.
#if defined(__x86_64__) && !defined(__SANITIZE_THREAD__)
[[gnu::target_clones("avx2", "default")]]
#endif
quint32
checksumOf(const char* at, const char* end)
{
    quint32 sum = 0;
    for (; end - at >= ChecksumBlockSize; at += ChecksumBlockSize) {
        sum *= checksumWeights[0];
        for (int i = 0; i < ChecksumBlockSize; ++i)
            sum += checksumWeights[i + 1] * quint32(qint8(at[i]));
    }
    for (; at != end; ++at)
        sum = sum * ChecksumFactor + quint32(qint8(*at));
    return sum;
}

// The checksum is a polynomial in the bytes: each counts so much more as it has so many behind it.
quint32 weightBefore(qsizetype byteCount)
{
    static const quint32 beforeOne = DataFrame::checksum(QByteArray("\1\0", 2));
    quint32 weight = 1;
    for (quint32 power = beforeOne; byteCount > 0; byteCount /= 2, power *= power)
        weight *= byteCount % 2 ? power : 1;
    return weight;
}

} // namespace

qint32 DataFrame::checksum(const QByteArray& data)
{
    return qint32(checksumOf(data.cbegin(), data.cend()));
}

DataFrame DataFrame::readFrom(QByteArray* buffer, int maxPayloadSize)
{
    int complaintsLeft = MaxComplaintsPerCall;
    qint32 dataLength = 0;
    while (true) {
        const qsizetype start =
            buffer->startsWith(DataFrameSignature) ? 0 : buffer->indexOf(DataFrameSignature);
        if (start < 0)
            return {};
        if (start > 0 && complaintsLeft-- > 0) {
            qCritical() << "Data frame signature " << DataFrameSignature << " found at index" << start
                        << " while expected at zero index. All previous data will be ignored.";
        }
        buffer->remove(0, start);
        if (buffer->size() < HeaderSize)
            return {};

        dataLength = qFromLittleEndian<qint32>(buffer->constData() + LengthOffset);
        if (dataLength >= 0 && dataLength <= maxPayloadSize)
            break;
        if (complaintsLeft-- > 0)
            qCritical() << "Invalid dataLength: " << dataLength;
        buffer->remove(0, SignatureSize);
        maxPayloadSize = MaxPayloadSize; // the caller's limit is for the first length only
    }
    if (buffer->size() - HeaderSize < dataLength)
        return {};

    const qint32 expected = qFromLittleEndian<qint32>(buffer->constData() + ChecksumOffset);
    const QByteArray data = buffer->sliced(HeaderSize, dataLength);
    buffer->remove(0, qsizetype(HeaderSize) + dataLength);

    const qint32 actual = checksum(data);
    if (actual != expected) {
        qCritical() << "Wrong checksum: " << actual << ", while" << expected << "expected";
        return {};
    }
    return DataFrame(data);
}

QByteArray DataFrame::toByteArray() const
{
    QByteArray bytes(HeaderSize + m_data.size(), Qt::Uninitialized);
    std::copy_n(DataFrameSignature, SignatureSize, bytes.data());
    qToLittleEndian(qint32(m_data.size()), bytes.data() + LengthOffset);
    qToLittleEndian(checksum(m_data), bytes.data() + ChecksumOffset);
    std::copy(m_data.begin(), m_data.end(), bytes.data() + HeaderSize);
    return bytes;
}

QString DataFrame::toString() const
{
    if (m_isNull)
        return "DataFrame[Null]";
    return QString("DataFrame[m_data.length()=%1, checksum(m_data)=%2]")
        .arg(m_data.size())
        .arg(QString::number(checksum(m_data), 16));
}

QByteArray patchedDataFrame(QByteArray frame, qsizetype offset, const QByteArray& patch)
{
    const qsizetype begin = DataFrame::HeaderSize + offset;
    const quint32 change =
        quint32(DataFrame::checksum(patch)) - quint32(DataFrame::checksum(frame.sliced(begin, patch.size())));
    std::ranges::copy(patch, frame.begin() + begin);

    char* sum = frame.data() + ChecksumOffset;
    qToLittleEndian(
        qFromLittleEndian<quint32>(sum) + change * weightBefore(frame.size() - begin - patch.size()), sum);
    return frame;
}
