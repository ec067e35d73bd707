#include "storage_cache/impl/messages/DiscussionChartCache.h"

#include "storage_cache/impl/StorageCacheUtil.h"
#include "storage_cache/impl/shared/RemoveAll.h"

namespace storage_cache_impl {

namespace {

// Counted in messages. The chart itself costs as much as a few of them.
qsizetype loadingCost(const DiscussionChart& chart)
{
    constexpr qsizetype CostOfEmptyChart = 16;
    return CostOfEmptyChart + chart.m_textMessageIdToCreatedUtcMillisMap.size();
}

} // namespace

DiscussionChartCache::DiscussionChartCache(TextMessageDao* dao, RoomDao* rooms)
    : PerRoom(rooms, [dao](qint64 roomId) { return dao->discussionChartByRoomId(roomId); })
{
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
    if (DiscussionChart* chart = peek(old.m_roomId))
        chart->onTextMessageDeleted_usedByDiscussionChartCacheOnly(old);
    onInserted(message);
}

void DiscussionChartCache::onDeleted(qint64 roomId, const FlatSet<qint64>& textMessageIds,
                                     const QHash<qint64, QList<qint64>>& commentIdsByParentId)
{
    DiscussionChart* chart = peek(roomId);
    if (!chart)
        return;
    removeAll(&chart->m_topLevelTextMessageIds, textMessageIds);
    removeAll(&chart->m_textMessageIdToCreatedUtcMillisMap, textMessageIds);
    for (const auto& [parentId, commentIds] : commentIdsByParentId.asKeyValueRange()) {
        FlatSet<qint64>& siblings = chart->m_topLevelToChildrenMap[parentId];
        removeAll(&siblings, commentIds);
        if (siblings.isEmpty())
            chart->m_topLevelToChildrenMap.remove(parentId);
    }
}

// The largest first, as far as they fit: they take longest to derive again.
QByteArray DiscussionChartCache::toByteArray() const
{
    QList<DiscussionChart> charts = m_valueByRoomId.values();
    std::ranges::sort(charts, std::greater(), loadingCost);

    ArgList byRoomId;
    qsizetype spaceLeft = MaxSavedMessages;
    for (const DiscussionChart& chart : charts) {
        if (loadingCost(chart) > spaceLeft)
            continue;
        spaceLeft -= loadingCost(chart);
        StorageCacheUtil::appendEntry(byRoomId, chart.m_roomId, chart.toByteArray());
    }
    return byRoomId.data();
}

bool DiscussionChartCache::fromByteArray(QByteArrayView bytes)
{
    QHash<qint64, DiscussionChart> charts;
    const auto takeRoom = [&](qint64 roomId, QByteArrayView chart) {
        return !charts.insert(roomId, DiscussionChart::fromByteArray(chart.toByteArray()))->isNull();
    };
    if (!StorageCacheUtil::readEntries(bytes, takeRoom))
        return false;
    m_valueByRoomId = std::move(charts);
    return true;
}

} // namespace storage_cache_impl
