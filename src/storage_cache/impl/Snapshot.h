// The envelope in which cached data is stored across a restart: a version, the content, and its SHA-1.
#pragma once

#include <QByteArray>

#include <optional>

namespace storage_cache_impl::Snapshot {

QByteArray seal(const QByteArray& content);

// Nothing, and the reason in the log, for bytes that are damaged or of another version.
std::optional<QByteArray> unseal(const QByteArray& bytes);

} // namespace storage_cache_impl::Snapshot
