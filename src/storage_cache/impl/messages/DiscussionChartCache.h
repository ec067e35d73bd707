// For each room, its discussion chart: always the one that the database would give. A chart can be loaded in
// slices. Of the messages that are written in between, those beyond the end of what is loaded are left to the
// next slice.
#pragma once

#include "storage/TextMessageDao.h"
#include "storage_cache/impl/shared/PerRoom.h"
#include "storage_cache/impl/shared/Slice.h"

namespace storage_cache_impl {

class DiscussionChartCache : public PerRoom<DiscussionChart>
{
public:
    // The start waits for the snapshot, whose charts would grow with the whole history: 26 bytes a message. A
    // chart that is left out is derived again when its room is opened.
    static constexpr qsizetype MaxSavedMessages = 100'000;

    DiscussionChartCache(TextMessageDao* dao, RoomDao* rooms);

    // Loads the next slice. True once the chart is held.
    bool preload(qint64 roomId);

    // A chart that is being loaded.
    struct Unfinished
    {
        void take(qint64 textMessageId, qint64 parentId, qint64 createdUtcMillis)
        {
            m_chart.insertStored(textMessageId, parentId, createdUtcMillis);
            m_nextId = textMessageId + 1;
        }

        DiscussionChart m_chart;
        qint64 m_nextId = std::numeric_limits<qint64>::min();
    };

    // For whoever walks through a room for a reason of his own, from that message on: if he gives each
    // message to this chart as well, it needs no walk of its own. After the last one he calls finish, or
    // abandon if nobody will need the chart. Nullptr if the chart is held, or has been loaded up to another
    // message.
    Unfinished* findUnfinishedAt(qint64 roomId, qint64 nextId);
    void finish(qint64 roomId);
    void abandon(qint64 roomId) { m_unfinishedByRoomId.remove(roomId); }

    // The chart's own answer, which is kept.
    FlatSet<qint64> unreachableTextMessageIds(qint64 roomId);

    void onInserted(const TextMessage& message);
    void onUpdated(const TextMessage& message, const TextMessage& old);
    void onDeleted(qint64 roomId, const FlatSet<qint64>& textMessageIds,
                   const QHash<qint64, QList<qint64>>& commentIdsByParentId);

    void forgetRoom(qint64 roomId);
    void clear();

    QByteArray toByteArray() const;

    // False, with nothing changed, for unreadable bytes.
    [[nodiscard]] bool fromByteArray(QByteArrayView bytes);

private:
    Unfinished begin(qint64 roomId) const;
    bool load(Unfinished* room, Slice slice) const;

    // Finished or not.
    DiscussionChart* findChart(qint64 roomId);
    bool isStillToBeLoaded(const TextMessage& message) const;

    // To be called when the chart has the message.
    void followInsertion(const TextMessage& message, const DiscussionChart& chart);

    TextMessageDao* m_dao;
    QHash<qint64, Unfinished> m_unfinishedByRoomId;
    QHash<qint64, FlatSet<qint64>> m_unreachableIdsByRoomId;
};

} // namespace storage_cache_impl
