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

struct Content
{
    NetworkMessageType type;
    QByteArray payload; // a plain one is not copied, and must not outlive the bytes that were read
};

// Nothing, after a log line, unless the bytes begin with the code of a message. A payload that does not
// inflate, or not within the limit, is an empty one.
std::optional<Content> read(QByteArrayView bytes);

} // namespace client_server_protocol::byte_form
