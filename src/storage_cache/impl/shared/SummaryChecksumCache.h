// For each room, the summary checksums of its messages or of its attachments at the few page sizes that were
// asked for last. After a change only the pages from the changed one on are hashed again.
#pragma once

#include "model/sync/EntityIdToLastModifiedMap.h"
#include "model/sync/SummaryChecksum.h"
#include "storage_cache/impl/shared/PerRoom.h"

namespace storage_cache_impl {

struct HeldChecksum
{
    SummaryChecksum m_pages;
    QByteArray m_checksum; // empty while it is out of date; from a snapshot it comes without its pages
};

class SummaryChecksumCache : public PerRoom<QList<HeldChecksum>>
{
public:
    // The client names the page size, so any number of them could be asked for.
    static constexpr qsizetype MaxPageSizesPerRoom = 4;

    SummaryChecksumCache(RoomDao* rooms, PerRoom<EntityIdToLastModifiedMap>* maps);

    QByteArray summaryChecksum(qint64 roomId, qint64 pageSize);

    // For several entities, the one with the lowest id will do.
    void noteChange(qint64 roomId, qint64 entityId);

    void onInserted(const auto& entity) { noteChange(entity.m_roomId, primaryKey(entity)); }
    void onDeleted(const auto& entity) { noteChange(entity.m_roomId, primaryKey(entity)); }
    void onUpdated(const auto& entity, const auto& old)
    {
        onDeleted(old);
        onInserted(entity);
    }

    QByteArray toByteArray() const;

    // False, with nothing changed, for unreadable bytes.
    [[nodiscard]] bool fromByteArray(QByteArrayView bytes);

private:
    PerRoom<EntityIdToLastModifiedMap>* m_maps;
};

} // namespace storage_cache_impl
