#include "storage_cache/impl/messages/DiscussionChartCache.h"

#include "storage_cache/impl/StorageCacheUtil.h"

namespace storage_cache_impl {

namespace {

qsizetype limited(qsizetype count, int limit)
{
    return limit < 0 ? count : std::min<qsizetype>(count, limit);
}

} // namespace

DiscussionChartCache::DiscussionChartCache(TextMessageDao* dao, RoomDao* rooms)
    : PerRoom(rooms, [dao](qint64 roomId) { return dao->discussionChartByRoomId(roomId); })
{
}

FlatSet<qint64> DiscussionChartCache::previousReplyIds(qint64 roomId, qint64 parentId, qint64 boundaryId,
                                                       int limit)
{
    const FlatSet<qint64> ids = get(roomId).childrenTextMessageIds(parentId);
    const auto end = ids.lowerBound(boundaryId);
    return QList<qint64>(end - limited(end - ids.begin(), limit), end);
}

FlatSet<qint64> DiscussionChartCache::nextReplyIds(qint64 roomId, qint64 parentId, qint64 boundaryId,
                                                   int limit)
{
    const FlatSet<qint64> ids = get(roomId).childrenTextMessageIds(parentId);
    const auto begin = std::upper_bound(ids.begin(), ids.end(), boundaryId);
    return QList<qint64>(begin, begin + limited(ids.end() - begin, limit));
}

void DiscussionChartCache::onInserted(const TextMessage& message)
{
    DiscussionChart* chart = peek(message.m_roomId);
    if (!chart)
        return;

    // A client may answer a reply, or a message of another room. That must not make it a top-level message of
    // this one: clearing the room's history would delete it.
    const qint64 parentId = message.m_parentTextMessageId;
    const bool hasStrayParent = message.isComment() && !chart->m_topLevelTextMessageIds.contains(parentId);
    chart->onTextMessageInsertedOrUpdated_usedByDiscussionChartCacheOnly(message);
    if (hasStrayParent)
        chart->m_topLevelTextMessageIds.remove(parentId);
}

// An edit, a reaction or a read mark leaves the chart as it is, and must not pay for moving its lists.
void DiscussionChartCache::onUpdated(const TextMessage& message, const TextMessage& old)
{
    if (TextMessage::isEqualByDatabaseKeysAndParent(message, old)
        && message.m_createdUtcMillis == old.m_createdUtcMillis)
        return;
    onDeleted(old);
    onInserted(message);
}

void DiscussionChartCache::onDeleted(const TextMessage& message)
{
    if (DiscussionChart* chart = peek(message.m_roomId))
        chart->onTextMessageDeleted_usedByDiscussionChartCacheOnly(message);
}

QByteArray DiscussionChartCache::toByteArray() const
{
    StorageCacheUtil::FlatHash bytesByRoomId;
    for (const auto& [roomId, chart] : m_valueByRoomId.asKeyValueRange())
        bytesByRoomId.insert(roomId, chart.toByteArray());
    return StorageCacheUtil::toByteArray(bytesByRoomId);
}

bool DiscussionChartCache::fromByteArray(const QByteArray& bytes)
{
    StorageCacheUtil::FlatHash bytesByRoomId;
    if (!StorageCacheUtil::fromByteArray(bytes, &bytesByRoomId))
        return false;
    QHash<qint64, DiscussionChart> charts;
    for (const auto& [roomId, chartBytes] : bytesByRoomId.asKeyValueRange()) {
        const DiscussionChart chart = DiscussionChart::fromByteArray(chartBytes);
        if (chart.isNull())
            return false;
        charts.insert(roomId, chart);
    }
    m_valueByRoomId = std::move(charts);
    return true;
}

} // namespace storage_cache_impl
