#include "client_server_protocol/impl/ByteForm.h"

#include "client_server_protocol/NetworkMessage.h"

#include <QDebug>
#include <QScopeGuard>
#include <QtEndian>

#define ZLIB_CONST
#include <zlib.h>

namespace client_server_protocol::byte_form {

namespace {

constexpr qsizetype MaxPlainPayloadSize = 256;
constexpr qsizetype LengthSize = sizeof(quint32);
constexpr qsizetype FirstInflateBufferSize = 4096;
constexpr qsizetype MaxInflatedSize = NetworkMessage::MaxInflatedSize;

// Moves the bytes within their buffer, which nearly always has the room. QByteArray::prepend would allocate a
// new one.
QByteArray withCodeInFront(NetworkMessageType type, QByteArray bytes)
{
    const qsizetype size = bytes.size();
    bytes.resize(CodeSize + size);
    char* begin = bytes.data();
    std::memmove(begin + CodeSize, begin, size);
    qToLittleEndian(quint16(type.value()), begin);
    return bytes;
}

// Gives the bytes of qCompress, which takes a quarter of a megabyte from the system for every call and hands
// it back: for a short message that is nine tenths of the time.
class Deflater
{
public:
    explicit Deflater(int level)
    {
        if (deflateInit(&m_stream, level) != Z_OK)
            qBadAlloc();
    }
    ~Deflater() { deflateEnd(&m_stream); }
    Q_DISABLE_COPY_MOVE(Deflater)

    // With room in front for the caller to fill.
    QByteArray deflated(QByteArrayView payload, qsizetype headroom = 0)
    {
        deflateReset(&m_stream);
        const qsizetype start = headroom + LengthSize;
        const qsizetype room = qsizetype(deflateBound(&m_stream, payload.size()));
        QByteArray bytes(start + room, Qt::Uninitialized);
        qToBigEndian(quint32(payload.size()), bytes.data() + headroom);

        m_stream.next_in = reinterpret_cast<const Bytef*>(payload.data());
        m_stream.avail_in = uInt(payload.size());
        m_stream.next_out = reinterpret_cast<Bytef*>(bytes.data() + start);
        m_stream.avail_out = uInt(room);
        [[maybe_unused]] const int status = deflate(&m_stream, Z_FINISH);
        Q_ASSERT(status == Z_STREAM_END); // certain with that much room
        bytes.truncate(start + qsizetype(m_stream.total_out));
        return bytes;
    }

private:
    z_stream m_stream{};
};

// Pictures, films and archives gain nothing by compression, which would make their download thirty times
// slower. A few samples tell them from the rest.
bool isPackedFileContent(NetworkMessageType type, QByteArrayView payload, Deflater* deflater)
{
    constexpr qsizetype LeastSize = 64 * 1024;
    constexpr qsizetype SampleSize = 512;
    constexpr int SampleCount = 8;
    if (type != NetworkMessageType::AttachmentChunkResponse || payload.size() < LeastSize)
        return false;

    QByteArray samples;
    for (int i = 1; i <= SampleCount; ++i)
        samples += payload.first(payload.size() / SampleCount * i).last(SampleSize);
    return deflater->deflated(samples).size() > samples.size() * 31 / 32;
}

// Like qUncompress, which knows no limit: what is longer gives nothing. The announced length is never
// believed: the buffer grows with what the stream really yields.
std::optional<QByteArray> inflated(QByteArrayView bytes, qsizetype maxSize)
{
    if (bytes.size() <= LengthSize || qFromBigEndian<quint32>(bytes.data()) > MaxInflatedSize)
        return QByteArray();

    z_stream stream{};
    if (inflateInit(&stream) != Z_OK)
        return QByteArray();
    const auto cleanUp = qScopeGuard([&] { inflateEnd(&stream); });
    stream.next_in = reinterpret_cast<const Bytef*>(bytes.data() + LengthSize);
    stream.avail_in = uInt(bytes.size() - LengthSize);

    QByteArray payload;
    int status = Z_OK;
    while (status == Z_OK && stream.avail_out == 0 && payload.size() <= maxSize) {
        // One byte beyond the limit tells a payload that just fits from one that does not.
        const qsizetype filled = payload.size();
        const qsizetype size = std::min(std::max(2 * filled, FirstInflateBufferSize), maxSize) + 1;
        payload.reserve(size);
        payload.resize(size);
        stream.next_out = reinterpret_cast<Bytef*>(payload.data() + filled);
        stream.avail_out = uInt(size - filled);
        status = inflate(&stream, Z_NO_FLUSH);
    }
    if (qsizetype(stream.total_out) > maxSize)
        return std::nullopt;
    if (status != Z_STREAM_END)
        return QByteArray();
    payload.truncate(qsizetype(stream.total_out));
    return payload;
}

std::optional<quint16> takeCode(QByteArrayView* bytes)
{
    if (bytes->size() < CodeSize)
        return std::nullopt;
    const auto code = qFromLittleEndian<quint16>(bytes->data());
    *bytes = bytes->sliced(CodeSize);
    return code;
}

} // namespace

bool isWorthCompressing(NetworkMessageType type, QByteArrayView payload)
{
    return payload.size() > MaxPlainPayloadSize && type.isCompressionWorthIt();
}

QByteArray plain(NetworkMessageType type, QByteArray payload)
{
    return withCodeInFront(type, std::move(payload));
}

QByteArray compressed(NetworkMessageType type, QByteArrayView payload)
{
    thread_local Deflater usual(Z_DEFAULT_COMPRESSION);
    Deflater* deflater = &usual;
    if (isPackedFileContent(type, payload, deflater)) {
        thread_local Deflater merelyWrapping(Z_NO_COMPRESSION);
        deflater = &merelyWrapping;
    }
    QByteArray bytes = deflater->deflated(payload, /*headroom=*/2 * CodeSize);
    qToLittleEndian(quint16(NetworkMessageType::CompressionMark), bytes.data());
    qToLittleEndian(quint16(type.value()), bytes.data() + CodeSize);
    return bytes;
}

quint16 codeOf(QByteArrayView bytes)
{
    const quint16 code = takeCode(&bytes).value_or(0);
    return code == quint16(NetworkMessageType::CompressionMark) ? takeCode(&bytes).value_or(0) : code;
}

qsizetype announcedSize(QByteArrayView bytes)
{
    QByteArrayView rest = bytes;
    const bool isCompressed = takeCode(&rest) == quint16(NetworkMessageType::CompressionMark)
                              && takeCode(&rest) && rest.size() >= LengthSize;
    return isCompressed ? qFromBigEndian<quint32>(rest.data()) : bytes.size();
}

std::optional<Content> read(QByteArrayView bytes, qsizetype maxInflatedSize)
{
    std::optional<quint16> code = takeCode(&bytes);
    const bool isCompressed = code == quint16(NetworkMessageType::CompressionMark);
    if (isCompressed)
        code = takeCode(&bytes);
    if (!code) {
        qCritical() << "Cannot read quint16 from serializedNetworkMessage";
        return std::nullopt;
    }

    const NetworkMessageType type = NetworkMessageType::fromInt(*code);
    if (type == NetworkMessageType::Unknown) {
        qCritical() << "Unexpected typeValue=" << *code;
        return std::nullopt;
    }
    if (type == NetworkMessageType::CompressionMark) {
        qCritical().noquote() << type.name() << "is unexpected";
        return std::nullopt;
    }
    if (!isCompressed)
        return Content{type, QByteArray::fromRawData(bytes.data(), bytes.size())};
    return Content{type, inflated(bytes, maxInflatedSize)};
}

} // namespace client_server_protocol::byte_form
