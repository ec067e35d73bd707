// Bounds on the passwords, device tokens and keys that clients send, far above any real one. Compression
// turns a few kilobytes into tens of megabytes, which the main thread would hash, or a session keep in memory
// and in the database for as long as it lives.
#pragma once

#include <QtGlobal>

namespace handlers {

// In UTF-16 code units or bytes.
inline constexpr qsizetype MaxCredentialLength = 65'536;
inline constexpr qsizetype MaxDeviceTokenLength = 4096; // and of a push key: each session keeps them

} // namespace handlers
