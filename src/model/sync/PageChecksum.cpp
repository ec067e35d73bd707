/*
 * Holds checksum bytes in one of two forms, chosen by length alone.
 */
#include "model/sync/PageChecksum.h"

#include "common/LogText.h"

PageChecksum PageChecksum::fromByteArray(QByteArrayView bytes)
{
    PageChecksum checksum;
    // Bytes of digest length must take the inline form, or the defaulted comparison would find
    // them unequal to a computed digest.
    if (bytes.size() == Sha1::DigestSize)
        std::ranges::copy(bytes, checksum.m_bytes.emplace<Sha1::Digest>().begin());
    else
        checksum.m_bytes = bytes.toByteArray();
    return checksum;
}

QString PageChecksum::toString() const
{
    return logText(toByteArray());
}
