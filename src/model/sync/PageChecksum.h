// The SHA-1 digest of a page's ids and times. It lies in the page itself, since an allocation for each of
// many short pages costs half as much as hashing them. Bytes of another length can only come from a peer.
#pragma once

#include "common/Sha1.h"

#include <variant>

class PageChecksum
{
public:
    PageChecksum() = default;
    PageChecksum(const Sha1::Digest& digest) : m_bytes(digest) {}
    PageChecksum(const QByteArray& bytes) : PageChecksum(fromByteArray(bytes)) {}

    QByteArrayView bytes() const
    {
        return std::visit([](const auto& bytes) { return QByteArrayView(bytes); }, m_bytes);
    }

    QByteArray toByteArray() const { return bytes().toByteArray(); }
    static PageChecksum fromByteArray(QByteArrayView bytes);
    QString toString() const;

    bool operator==(const PageChecksum&) const = default;

private:
    std::variant<QByteArray, Sha1::Digest> m_bytes;
};
