#include "engine/rooms/HistoryCleaner.h"

#include "common/CommitQueue.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/settings/LocalDataItemEngine.h"
#include "serialization/ArgReader.h"

#include <QSet>

#include <algorithm>

namespace {

// The answer to the request leaves first.
constexpr int DelayMs = 100;

constexpr auto Type = LocalDataItemDataType::HistoryToClear;

} // namespace

HistoryCleaner::HistoryCleaner(const EngineContext& context) : SubEngine(context)
{
    m_timer.setSingleShot(true);
    m_timer.callOnTimeout([this] { clearNextPart(); });
    m_timer.start(DelayMs);
}

// Any member can make a chain of replies as long as he likes, or close it into a ring.
QList<qint64> HistoryCleaner::withReplies(const QList<qint64>& textMessageIds, const DiscussionChart& chart)
{
    QList<qint64> ids = textMessageIds;
    QSet<qint64> known(ids.begin(), ids.end());
    for (qsizetype i = 0; i < ids.size(); ++i) {
        for (const qint64 replyId : chart.childrenTextMessageIds(ids[i])) {
            if (!known.contains(replyId)) {
                known.insert(replyId);
                ids.append(replyId);
            }
        }
    }
    std::ranges::reverse(ids);
    return ids;
}

void HistoryCleaner::clear(qint64 roomId, const TimeRange& span)
{
    ArgList args;
    args.appendInt64List({roomId, span.m_fromUtcInMillis, span.m_toUtcInMillis});
    m_engine->localDataItemEngine()->createLocalDataItem(Type, args.data());
    if (!m_timer.isActive())
        m_timer.start(DelayMs);
}

void HistoryCleaner::clearNextPart()
{
    LocalDataItemEngine* items = m_engine->localDataItemEngine();
    const QList<LocalDataItem> next = items->localDataItemsByDataType(Type, /*limit=*/1);
    if (next.isEmpty())
        return;
    if (clearPartOf(next.first()))
        items->deleteLocalDataItemByLocalDataItemId(next.first().m_localDataItemId);

    // If these writes are lost, it begins anew with the next request or start.
    m_engine->commitQueue()->afterCommit(
        m_engine, [this] { m_timer.start(0); }, /*ifLost=*/[this] { m_itemId = 0; });
}

bool HistoryCleaner::clearPartOf(const LocalDataItem& item)
{
    ArgReader reader(item.m_data);
    const QList<qint64> values = reader.nextInt64List();
    if (values.size() != 3)
        return true;
    const qint64 roomId = values[0];
    if (!m_engine->textMessageEngine()->preloadDiscussionChart(roomId))
        return false;

    RoomEngine* rooms = m_engine->roomEngine();
    if (m_itemId != item.m_localDataItemId) {
        m_textMessageIdsLeft = rooms->textMessageIdsToClear(roomId, TimeRange(values[1], values[2]));
        m_itemId = item.m_localDataItemId;
    }
    if (m_textMessageIdsLeft.isEmpty())
        return true;
    const qsizetype count = std::min(m_textMessageIdsLeft.size(), RoomEngine::MessagesPerStep);
    // Replies may have come since the list was made, and would be left without their message. The chart is
    // let go before the first deletion, which would otherwise have to copy it.
    const QList<qint64> textMessageIds = withReplies(
        m_textMessageIdsLeft.first(count), m_engine->textMessageEngine()->discussionChartByRoomId(roomId));
    rooms->deleteTextMessages(roomId, textMessageIds);
    m_textMessageIdsLeft.remove(0, count);
    return m_textMessageIdsLeft.isEmpty();
}
