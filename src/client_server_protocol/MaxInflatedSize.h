#pragma once

#include <QtGlobal>

namespace client_server_protocol {

// No compressed message is unpacked further: zlib packs a thousand bytes into one, and anybody may send them.
// This is eight full frames.
inline constexpr qsizetype MaxInflatedSize = 64 * 1024 * 1024;

} // namespace client_server_protocol
