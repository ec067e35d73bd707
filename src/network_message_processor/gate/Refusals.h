// What the gate says and logs when it refuses. A client chooses the length of what it sends, so what is
// quoted from a message is cut.
#pragma once

#include "engine/permissions/Asker.h"
#include "network_message_processor/RequestResult.h"

namespace client_server_protocol {
class NetworkMessage;
}

namespace gate {

inline constexpr qsizetype MaxQuotedLength = 100'000; // in the answer: far below the size of a frame
inline constexpr qsizetype MaxLoggedLength = 1000;

// The log text of a message, to be sent back to its client.
QString quote(const client_server_protocol::NetworkMessage& message);

// Only some requests are refused with their own response, although more of the responses could carry it.
RequestResult refusalOf(const client_server_protocol::NetworkMessage& message, const QString& text);

// The rule of every type that has none: responses, events, and requests that are not served.
Permission refuseUnexpected(const client_server_protocol::NetworkMessage& message);

void logRefusal(const Asker& asker, const client_server_protocol::NetworkMessage& message,
                const Permission& refusal);

} // namespace gate
