#include "storage_cache/impl/StorageCacheUtil.h"

#include <QDebug>

namespace storage_cache_impl::StorageCacheUtil {

QByteArray toByteArray(const FlatHash& hash)
{
    ArgList args;
    for (const auto& [key, value] : hash.asKeyValueRange()) {
        args.appendInt64(key);
        args.appendByteArray(value);
    }
    return args.data();
}

QByteArray toByteArray(const NestedHash& hash)
{
    FlatHash outer;
    for (const auto& [key, inner] : hash.asKeyValueRange())
        outer.insert(key, toByteArray(inner));
    return toByteArray(outer);
}

bool fromByteArray(const QByteArray& bytes, FlatHash* target)
{
    ArgReader reader(bytes);
    FlatHash hash;
    while (reader.hasNext()) {
        const qint64 key = reader.nextInt64();
        hash.insert(key, reader.nextByteArray());
    }
    if (!hasSucceeded(reader))
        return false;
    *target = std::move(hash);
    return true;
}

bool fromByteArray(const QByteArray& bytes, NestedHash* target)
{
    FlatHash outer;
    if (!fromByteArray(bytes, &outer))
        return false;
    NestedHash hash;
    for (const auto& [key, innerBytes] : outer.asKeyValueRange()) {
        if (!fromByteArray(innerBytes, &hash[key]))
            return false;
    }
    *target = std::move(hash);
    return true;
}

bool hasSucceeded(const ArgReader& reader)
{
    if (reader.hasError())
        qCritical() << reader.errorText();
    return !reader.hasError();
}

} // namespace storage_cache_impl::StorageCacheUtil
