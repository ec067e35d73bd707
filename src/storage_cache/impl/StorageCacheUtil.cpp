#include "storage_cache/impl/StorageCacheUtil.h"

#include <QDebug>

namespace storage_cache_impl::StorageCacheUtil {

void appendEntry(ArgList& hash, qint64 key, const QByteArray& value)
{
    hash.appendInt64(key);
    hash.appendByteArray(value);
}

bool readEntries(QByteArrayView hash, const std::function<bool(qint64 key, QByteArrayView value)>& takeEntry)
{
    ArgReader reader(hash);
    while (reader.hasNext()) {
        const qint64 key = reader.nextInt64();
        const QByteArrayView value = reader.nextByteArrayView();
        if (!reader.hasError() && !takeEntry(key, value))
            return false;
    }
    return hasSucceeded(reader);
}

bool hasSucceeded(const ArgReader& reader)
{
    if (reader.hasError())
        qCritical() << reader.errorText();
    return !reader.hasError();
}

} // namespace storage_cache_impl::StorageCacheUtil
