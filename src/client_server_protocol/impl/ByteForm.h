// The two forms in which a message travels. Neither tells its own length: it ends with its frame or datagram.
//
//     plain         code (2)   payload
//     compressed    mark (2)   code (2)   length of the payload (4, big-endian)   zlib stream
#pragma once

#include "client_server_protocol/NetworkMessageType.h"

#include <optional>

namespace client_server_protocol::byte_form {

inline constexpr qsizetype CodeSize = sizeof(quint16);

bool isWorthCompressing(NetworkMessageType type, QByteArrayView payload);

QByteArray plain(NetworkMessageType type, QByteArray payload);
QByteArray compressed(NetworkMessageType type, QByteArrayView payload);

// The code of the message that the bytes should hold. 0 if there is none.
quint16 codeOf(QByteArrayView bytes);

// The length that a compressed message gives, which need not be true, or the size of a plain one.
qsizetype announcedSize(QByteArrayView bytes);

struct Content
{
    NetworkMessageType type;

    // A plain one is not copied, and must not outlive the bytes that were read. One that does not inflate is
    // empty, and one that does so beyond the limit is left out.
    std::optional<QByteArray> payload;
};

// Nothing, after a log line, unless the bytes begin with the code of a message.
std::optional<Content> read(QByteArrayView bytes, qsizetype maxInflatedSize);

} // namespace client_server_protocol::byte_form
