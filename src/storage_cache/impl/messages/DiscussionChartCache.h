// For each room, its discussion chart: always the one that the database would give.
#pragma once

#include "storage/TextMessageDao.h"
#include "storage_cache/impl/shared/PerRoom.h"

namespace storage_cache_impl {

class DiscussionChartCache : public PerRoom<DiscussionChart>
{
public:
    // The start waits for the snapshot, whose charts would grow with the whole history: 26 bytes a message. A
    // chart that is left out is derived again when its room is opened.
    static constexpr qsizetype MaxSavedMessages = 100'000;

    DiscussionChartCache(TextMessageDao* dao, RoomDao* rooms);

    void onInserted(const TextMessage& message);
    void onUpdated(const TextMessage& message, const TextMessage& old);
    void onDeleted(qint64 roomId, const FlatSet<qint64>& textMessageIds,
                   const QHash<qint64, QList<qint64>>& commentIdsByParentId);

    QByteArray toByteArray() const;

    // False, with nothing changed, for unreadable bytes.
    [[nodiscard]] bool fromByteArray(QByteArrayView bytes);
};

} // namespace storage_cache_impl
