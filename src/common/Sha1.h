// SHA-1 for the checksums that clients compare. OpenSSL uses the processor's instructions for it, which
// QCryptographicHash does not.
#pragma once

#include <QByteArray>

#include <array>
#include <memory>

struct SHAstate_st;

namespace Sha1 {

inline constexpr qsizetype DigestSize = 20;
using Digest = std::array<char, DigestSize>;

// Allocates nothing: for many short inputs.
Digest digestOf(QByteArrayView bytes);

QByteArray hash(QByteArrayView bytes);

// For bytes that never lie together.
class Hasher
{
public:
    Hasher();
    ~Hasher();

    void add(QByteArrayView bytes);

    // Nothing may be added after it.
    QByteArray finish();

private:
    const std::unique_ptr<SHAstate_st> m_context;
};

} // namespace Sha1
