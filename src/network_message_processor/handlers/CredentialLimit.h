// A bound on the names and passwords that clients send to be compared, far above any real one. Compression
// turns a few kilobytes into tens of megabytes, which the main thread would hash.
#pragma once

#include <QtGlobal>

namespace handlers {

inline constexpr qsizetype MaxCredentialLength = 65'536; // in UTF-16 code units

} // namespace handlers
