#include "common/Sha1.h"

// The newer EVP functions allocate for every digest, which costs as much as hashing a small page.
#define OPENSSL_API_COMPAT 10101
#include <openssl/sha.h>

namespace Sha1 {

static_assert(DigestSize == SHA_DIGEST_LENGTH);

Digest digestOf(QByteArrayView bytes)
{
    Digest digest;
    SHA_CTX context;
    SHA1_Init(&context);
    SHA1_Update(&context, bytes.data(), bytes.size());
    SHA1_Final(reinterpret_cast<unsigned char*>(digest.data()), &context);
    return digest;
}

QByteArray hash(QByteArrayView bytes)
{
    return QByteArray(digestOf(bytes).data(), DigestSize);
}

Hasher::Hasher() : m_context(std::make_unique<SHA_CTX>())
{
    SHA1_Init(m_context.get());
}

Hasher::~Hasher() = default;

void Hasher::add(QByteArrayView bytes)
{
    SHA1_Update(m_context.get(), bytes.data(), bytes.size());
}

QByteArray Hasher::finish()
{
    QByteArray digest(DigestSize, Qt::Uninitialized);
    SHA1_Final(reinterpret_cast<unsigned char*>(digest.data()), m_context.get());
    return digest;
}

} // namespace Sha1
