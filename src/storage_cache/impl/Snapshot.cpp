#include "storage_cache/impl/Snapshot.h"

#include "common/Sha1.h"
#include "storage_cache/impl/StorageCacheUtil.h"

#include <QDebug>

namespace storage_cache_impl {

// To be raised whenever the cache derives something else from the same messages, or writes it in another
// form. Snapshots of version 1 are not read: some of them are wrong, and nothing tells which.
constexpr qint16 SerializationVersion = 1001;

QByteArray Snapshot::seal(const QByteArray& content)
{
    ArgList args;
    args.appendInt16(SerializationVersion);
    args.appendByteArray(content);
    args.appendByteArray(Sha1::hash(content));
    return args.data();
}

std::optional<QByteArray> Snapshot::unseal(const QByteArray& bytes)
{
    ArgReader reader(bytes);
    const qint16 version = reader.nextInt16();
    if (!reader.hasError() && version != SerializationVersion) {
        qCritical() << "Wrong serialization version:" << version << ", " << SerializationVersion
                    << "expected";
        return {};
    }
    const QByteArray content = reader.nextByteArray();
    const QByteArray checksum = reader.nextByteArray();
    if (!StorageCacheUtil::hasSucceeded(reader))
        return {};
    if (checksum != Sha1::hash(content)) {
        qCritical() << "Checksum mismatch";
        return {};
    }
    return content;
}

} // namespace storage_cache_impl
