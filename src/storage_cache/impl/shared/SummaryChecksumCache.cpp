#include "storage_cache/impl/shared/SummaryChecksumCache.h"

#include "storage_cache/impl/StorageCacheUtil.h"

namespace storage_cache_impl {

namespace {

// The list runs from the page size that was used last to the one that goes next.
HeldChecksum& use(QList<HeldChecksum>& checksums, qint64 pageSize)
{
    const SummaryChecksum fresh(pageSize);
    const auto held = std::ranges::find(checksums, fresh.pageSize(),
                                        [](const HeldChecksum& each) { return each.m_pages.pageSize(); });
    if (held != checksums.end()) {
        std::rotate(checksums.begin(), held, held + 1);
        return checksums.first();
    }
    if (checksums.size() == SummaryChecksumCache::MaxPageSizesPerRoom)
        checksums.removeLast();
    checksums.prepend({fresh, QByteArray()});
    return checksums.first();
}

} // namespace

SummaryChecksumCache::SummaryChecksumCache(RoomDao* rooms, PerRoom<EntityIdToLastModifiedMap>* maps)
    : PerRoom(rooms, [](qint64) { return QList<HeldChecksum>(); }),
      m_maps(maps)
{
}

QByteArray SummaryChecksumCache::summaryChecksum(qint64 roomId, qint64 pageSize)
{
    HeldChecksum& held = use(get(roomId), pageSize);
    if (held.m_checksum.isEmpty())
        held.m_checksum = held.m_pages.calculate(m_maps->get(roomId));
    return held.m_checksum;
}

void SummaryChecksumCache::noteChange(qint64 roomId, qint64 entityId)
{
    QList<HeldChecksum>* checksums = peek(roomId);
    if (!checksums)
        return;
    for (HeldChecksum& held : *checksums) {
        held.m_pages.noteChange(entityId);
        held.m_checksum.clear();
    }
}

QByteArray SummaryChecksumCache::toByteArray() const
{
    ArgList byRoomId;
    for (const auto& [roomId, checksums] : m_valueByRoomId.asKeyValueRange()) {
        ArgList byPageSize;
        for (const HeldChecksum& held : checksums) {
            if (!held.m_checksum.isEmpty())
                StorageCacheUtil::appendEntry(byPageSize, held.m_pages.pageSize(), held.m_checksum);
        }
        if (byPageSize.size() > 0)
            StorageCacheUtil::appendEntry(byRoomId, roomId, byPageSize.data());
    }
    return byRoomId.data();
}

bool SummaryChecksumCache::fromByteArray(QByteArrayView bytes)
{
    QHash<qint64, QList<HeldChecksum>> checksumsByRoomId;
    const auto takeRoom = [&](qint64 roomId, QByteArrayView byPageSize) {
        return StorageCacheUtil::readEntries(byPageSize, [&](qint64 pageSize, QByteArrayView checksum) {
            use(checksumsByRoomId[roomId], pageSize).m_checksum = checksum.toByteArray();
            return true;
        });
    };
    if (!StorageCacheUtil::readEntries(bytes, takeRoom))
        return false;
    m_valueByRoomId = std::move(checksumsByRoomId);
    return true;
}

} // namespace storage_cache_impl
