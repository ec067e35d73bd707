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
    : PerRoom(rooms,
              [this](qint64 roomId) {
                  Unfinished room = m_unfinishedByRoomId.contains(roomId) ? m_unfinishedByRoomId.take(roomId)
                                                                          : begin(roomId);
                  load(&room, Slice());
                  return room.m_chart;
              }),
      m_dao(dao)
{
}

bool DiscussionChartCache::preload(qint64 roomId)
{
    if (peek(roomId) || m_rooms->findRoomByRoomId(roomId).isNull())
        return true;
    auto room = m_unfinishedByRoomId.find(roomId);
    if (room == m_unfinishedByRoomId.end())
        room = m_unfinishedByRoomId.insert(roomId, begin(roomId));
    if (!load(&*room, Slice::ofPreload()))
        return false;
    finish(roomId);
    return true;
}

DiscussionChartCache::Unfinished* DiscussionChartCache::findUnfinishedAt(qint64 roomId, qint64 nextId)
{
    if (peek(roomId))
        return nullptr;
    auto room = m_unfinishedByRoomId.find(roomId);
    if (room == m_unfinishedByRoomId.end())
        room = m_unfinishedByRoomId.insert(roomId, begin(roomId));
    return room->m_nextId == nextId ? &*room : nullptr;
}

void DiscussionChartCache::finish(qint64 roomId)
{
    offer(roomId, m_unfinishedByRoomId.take(roomId).m_chart);
}

FlatSet<qint64> DiscussionChartCache::unreachableTextMessageIds(qint64 roomId)
{
    const auto kept = m_unreachableIdsByRoomId.constFind(roomId);
    if (kept != m_unreachableIdsByRoomId.cend())
        return *kept;
    const FlatSet<qint64> ids = get(roomId).unreachableTextMessageIds();
    if (peek(roomId))
        m_unreachableIdsByRoomId.insert(roomId, ids);
    return ids;
}

DiscussionChartCache::Unfinished DiscussionChartCache::begin(qint64 roomId) const
{
    Unfinished room;
    room.m_chart.m_isNull = false;
    room.m_chart.m_roomId = roomId;
    return room;
}

// True at the end of the room.
bool DiscussionChartCache::load(Unfinished* room, Slice slice) const
{
    bool isSliceFull = false;
    const auto take = [&](qint64 id, qint64 parentId, qint64 createdUtcMillis) {
        room->take(id, parentId, createdUtcMillis);
        --slice.m_messagesLeft;
        isSliceFull = slice.isFull();
        return !isSliceFull;
    };
    m_dao->walkDiscussions(room->m_chart.m_roomId, room->m_nextId, take);
    return !isSliceFull;
}

DiscussionChart* DiscussionChartCache::findChart(qint64 roomId)
{
    if (DiscussionChart* chart = peek(roomId))
        return chart;
    const auto unfinished = m_unfinishedByRoomId.find(roomId);
    return unfinished == m_unfinishedByRoomId.end() ? nullptr : &unfinished->m_chart;
}

bool DiscussionChartCache::isStillToBeLoaded(const TextMessage& message) const
{
    const auto unfinished = m_unfinishedByRoomId.constFind(message.m_roomId);
    return unfinished != m_unfinishedByRoomId.cend() && message.m_textMessageId >= unfinished->m_nextId;
}

void DiscussionChartCache::forgetRoom(qint64 roomId)
{
    m_unfinishedByRoomId.remove(roomId);
    m_unreachableIdsByRoomId.remove(roomId);
    PerRoom::forgetRoom(roomId);
}

void DiscussionChartCache::clear()
{
    m_unfinishedByRoomId.clear();
    m_unreachableIdsByRoomId.clear();
    PerRoom::clear();
}

void DiscussionChartCache::onInserted(const TextMessage& message)
{
    DiscussionChart* chart = findChart(message.m_roomId);
    if (!chart || isStillToBeLoaded(message))
        return;

    // A client may answer a reply, or a message of another room. That must not make it a top-level message of
    // this one: clearing the room's history would delete it.
    const qint64 parentId = message.m_parentTextMessageId;
    const bool hasStrayParent = message.isComment() && !chart->m_topLevelTextMessageIds.contains(parentId);
    chart->onTextMessageInsertedOrUpdated_usedByDiscussionChartCacheOnly(message);
    if (hasStrayParent)
        chart->m_topLevelTextMessageIds.remove(parentId);
    followInsertion(message, *chart);
}

void DiscussionChartCache::followInsertion(const TextMessage& message, const DiscussionChart& chart)
{
    const auto unreachableIds = m_unreachableIdsByRoomId.find(message.m_roomId);
    if (unreachableIds == m_unreachableIdsByRoomId.end())
        return;
    if (chart.hasChildren(message.m_textMessageId)) {
        m_unreachableIdsByRoomId.erase(unreachableIds);
        return;
    }
    const qint64 parentId = message.m_parentTextMessageId;
    const bool isReachable = !message.isComment()
                             || (chart.m_textMessageIdToCreatedUtcMillisMap.contains(parentId)
                                 && !unreachableIds->contains(parentId));
    if (!isReachable)
        unreachableIds->insert(message.m_textMessageId);
}

// An edit, a reaction or a read mark leaves the chart as it is, and must not pay for moving its lists.
void DiscussionChartCache::onUpdated(const TextMessage& message, const TextMessage& old)
{
    if (TextMessage::isEqualByDatabaseKeysAndParent(message, old)
        && message.m_createdUtcMillis == old.m_createdUtcMillis)
        return;
    if (DiscussionChart* chart = findChart(old.m_roomId))
        chart->onTextMessageDeleted_usedByDiscussionChartCacheOnly(old);
    m_unreachableIdsByRoomId.remove(old.m_roomId);
    onInserted(message);
}

void DiscussionChartCache::onDeleted(qint64 roomId, const FlatSet<qint64>& textMessageIds,
                                     const QHash<qint64, QList<qint64>>& commentIdsByParentId)
{
    DiscussionChart* chart = findChart(roomId);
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

    const auto unreachableIds = m_unreachableIdsByRoomId.find(roomId);
    if (unreachableIds == m_unreachableIdsByRoomId.end())
        return;
    removeAll(&*unreachableIds, textMessageIds);
    QList<qint64> repliesLeft;
    for (const qint64 id : textMessageIds)
        repliesLeft += chart->childrenTextMessageIds(id).toList();
    if (!repliesLeft.isEmpty())
        unreachableIds->unite(chart->withReplies(repliesLeft));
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
    m_unreachableIdsByRoomId.clear();
    m_valueByRoomId = std::move(charts);
    return true;
}

} // namespace storage_cache_impl
