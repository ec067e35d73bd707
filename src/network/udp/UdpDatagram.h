// The form of the datagrams, in both directions. [...] is an ArgList of ByteArrays, and further items at its
// end are ignored:
//
//     to the server    [session id hash, block]
//     to a client      block
//     block            [session id, message], encrypted with the session's key
//
// Anybody may be sending. A block proves its session by the id in it: with any other key something else comes
// out.
#pragma once

#include "client_server_protocol/NetworkMessage.h"
#include "network/AesCrypt.h"

#include <optional>

struct ClientDatagram
{
    // Nothing for bytes that name no session. The views point into the bytes.
    static std::optional<ClientDatagram> fromBytes(QByteArrayView bytes);
    QByteArray toByteArray() const;

    QByteArrayView m_userSessionIdHash;
    QByteArrayView m_block; // empty if it is missing
};

// Makes and opens the blocks of one session. Without a key it does neither.
class DatagramCipher
{
public:
    explicit DatagramCipher(const QByteArray& userSessionId) : m_userSessionId(userSessionId) {}

    void setKey(const QByteArray& key) { m_key = key; }

    // Empty if it fails.
    QByteArray seal(QByteArrayView messageBytes);

    // Nothing unless the block is this session's. Then the bytes of its message, which may be anything.
    std::optional<QByteArray> open(QByteArrayView block);

private:
    const QByteArray m_userSessionId;
    QByteArray m_key;
    AesCrypt m_aes;
};

// Nullptr for bytes that make no message. What is compressed may not unpack to more than the longest frame of
// a voice: a few such messages would interrupt every call on the server.
std::unique_ptr<client_server_protocol::NetworkMessage> readDatagramMessage(const QByteArray& messageBytes);
