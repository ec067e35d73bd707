// The byte forms of hashes in the snapshot: an Int64 key and a ByteArray for each entry, in any order. In the
// nested form that ByteArray is the form of the inner hash.
#pragma once

#include "serialization/ArgReader.h"

#include <QHash>

namespace storage_cache_impl::StorageCacheUtil {

using FlatHash = QHash<qint64, QByteArray>;
using NestedHash = QHash<qint64, FlatHash>;

QByteArray toByteArray(const FlatHash& hash);
QByteArray toByteArray(const NestedHash& hash);

// A failure is logged and leaves the target as it was. Of entries with one key the last stays.
[[nodiscard]] bool fromByteArray(const QByteArray& bytes, FlatHash* target);
[[nodiscard]] bool fromByteArray(const QByteArray& bytes, NestedHash* target);

// Logs the reader's error, if it has one.
[[nodiscard]] bool hasSucceeded(const ArgReader& reader);

} // namespace storage_cache_impl::StorageCacheUtil
