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
    StorageCacheUtil::NestedHash checksumByPageSizeByRoomId;
    for (const auto& [roomId, checksums] : m_valueByRoomId.asKeyValueRange()) {
        for (const HeldChecksum& held : checksums) {
            if (!held.m_checksum.isEmpty())
                checksumByPageSizeByRoomId[roomId].insert(held.m_pages.pageSize(), held.m_checksum);
        }
    }
    return StorageCacheUtil::toByteArray(checksumByPageSizeByRoomId);
}

bool SummaryChecksumCache::fromByteArray(const QByteArray& bytes)
{
    StorageCacheUtil::NestedHash checksumByPageSizeByRoomId;
    if (!StorageCacheUtil::fromByteArray(bytes, &checksumByPageSizeByRoomId))
        return false;
    clear();
    for (const auto& [roomId, checksumByPageSize] : checksumByPageSizeByRoomId.asKeyValueRange()) {
        for (const auto& [pageSize, checksum] : checksumByPageSize.asKeyValueRange())
            use(m_valueByRoomId[roomId], pageSize).m_checksum = checksum;
    }
    return true;
}

} // namespace storage_cache_impl
