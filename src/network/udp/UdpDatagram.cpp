#include "network/udp/UdpDatagram.h"

#include "common/ByteArrayUtil.h"
#include "serialization/ArgReader.h"

#include <zlib.h>

using namespace client_server_protocol;

namespace {

constexpr qsizetype MaxInflatedMessageSize = 64 * 1024;

// The mark, the code of the type, and a length that proves nothing.
constexpr qsizetype CompressedHeaderSize = 2 * sizeof(qint16) + sizeof(quint32);

QByteArray listOf(QByteArrayView first, QByteArrayView second)
{
    ArgList list;
    list.appendByteArrayView(first);
    list.appendByteArrayView(second);
    return std::move(list).takeData();
}

bool inflatesTooFar(const QByteArray& messageBytes)
{
    if (messageBytes.size() <= CompressedHeaderSize
        || qFromLittleEndian<qint16>(messageBytes.data()) != NetworkMessageType::CompressionMark)
        return false;

    const QByteArrayView stream = QByteArrayView(messageBytes).sliced(CompressedHeaderSize);
    std::array<Bytef, MaxInflatedMessageSize> room;
    uLongf size = room.size();
    return uncompress(room.data(), &size, reinterpret_cast<const Bytef*>(stream.data()), stream.size())
           == Z_BUF_ERROR;
}

} // namespace

std::optional<ClientDatagram> ClientDatagram::fromBytes(QByteArrayView bytes)
{
    ArgReader reader(bytes);
    const QByteArrayView userSessionIdHash = reader.nextByteArrayView();
    if (reader.hasError())
        return std::nullopt;
    return ClientDatagram{userSessionIdHash, reader.nextByteArrayView()};
}

QByteArray ClientDatagram::toByteArray() const
{
    return listOf(m_userSessionIdHash, m_block);
}

QByteArray DatagramCipher::seal(QByteArrayView messageBytes)
{
    return m_key.isEmpty() ? QByteArray() : m_aes.encrypt(listOf(m_userSessionId, messageBytes), m_key);
}

std::optional<QByteArray> DatagramCipher::open(QByteArrayView block)
{
    if (m_key.isEmpty() || block.isEmpty())
        return std::nullopt;
    ArgReader reader(m_aes.decrypt(block, m_key));
    if (!ByteArrayUtil::areSecretsEqual(reader.nextByteArrayView(), m_userSessionId))
        return std::nullopt;
    return reader.nextByteArray();
}

std::unique_ptr<NetworkMessage> readDatagramMessage(const QByteArray& messageBytes)
{
    if (messageBytes.isEmpty() || inflatesTooFar(messageBytes))
        return nullptr;
    return NetworkMessage::createFromByteArray(messageBytes);
}
