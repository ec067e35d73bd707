// Nobody passes for a session without its key, and with the key no bytes harm the reader.
#include "Fuzz.h"
#include "network/udp/UdpDatagram.h"

using namespace client_server_protocol;

namespace {

const QByteArray UserSessionId(32, 'i');
const QByteArray Key(AesCrypt::keyLength(), 'k');

} // namespace

void fuzz(const QByteArray& bytes)
{
    DatagramCipher cipher(UserSessionId);
    cipher.setKey(Key);

    // From a stranger.
    if (const std::optional<ClientDatagram> datagram = ClientDatagram::fromBytes(bytes)) {
        require(!cipher.open(datagram->m_block));
        if (!datagram->m_block.isEmpty())
            require(bytes.startsWith(datagram->toByteArray()));
    }

    // From one who has the key: as the content of a block, and as its message.
    if (cipher.open(AesCrypt().encrypt(bytes, Key)))
        require(bytes.contains(UserSessionId));
    require(cipher.open(cipher.seal(bytes)) == bytes);
    if (const std::unique_ptr<NetworkMessage> message = readDatagramMessage(bytes))
        require(!message->isNull());
}
