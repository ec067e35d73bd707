// The byte form of a hash in the snapshot: an Int64 key and a ByteArray for each entry, in any order. In a
// hash of hashes that ByteArray is the form of the inner one.
#pragma once

#include "serialization/ArgReader.h"

#include <functional>

namespace storage_cache_impl::StorageCacheUtil {

void appendEntry(ArgList& hash, qint64 key, const QByteArray& value);

// False for unreadable bytes, which are logged, and as soon as the function gives false.
[[nodiscard]] bool readEntries(QByteArrayView hash,
                               const std::function<bool(qint64 key, QByteArrayView value)>& takeEntry);

// Logs the reader's error, if it has one.
[[nodiscard]] bool hasSucceeded(const ArgReader& reader);

} // namespace storage_cache_impl::StorageCacheUtil
