#include "network/udp/UdpDatagram.h"

#include "common/ByteArrayUtil.h"
#include "serialization/ArgReader.h"

using namespace client_server_protocol;

namespace {

// The longest packet of Opus, 120 ms at its highest bit rate, has 7,650 bytes.
constexpr qsizetype MaxInflatedMessageSize = 8 * 1024;

QByteArray listOf(QByteArrayView first, QByteArrayView second)
{
    ArgList list;
    list.appendByteArrayView(first);
    list.appendByteArrayView(second);
    return std::move(list).takeData();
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
    if (messageBytes.isEmpty())
        return nullptr;
    return NetworkMessage::createWithin(MaxInflatedMessageSize, messageBytes).value_or(nullptr);
}
