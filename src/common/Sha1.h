// SHA-1 for the checksums that clients compare. OpenSSL uses the processor's instructions for it, which
// QCryptographicHash does not.
#pragma once

#include <QByteArray>

#include <array>

namespace Sha1 {

inline constexpr qsizetype DigestSize = 20;
using Digest = std::array<char, DigestSize>;

// Allocates nothing: for many short inputs.
Digest digestOf(QByteArrayView bytes);

QByteArray hash(QByteArrayView bytes);

} // namespace Sha1
