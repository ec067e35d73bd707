#include "storage_cache/impl/Snapshot.h"

#include "common/Sha1.h"
#include "storage_cache/impl/StorageCacheUtil.h"

#include <QDebug>

namespace storage_cache_impl {

// Counts up whenever the cache derives something else from the same messages, or keeps it in another form. It
// begins far from 1, which marks snapshots that nobody can tell apart: some of their writers took no notice
// of people who join a room, or counted the message that a reply names as one of the room.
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
