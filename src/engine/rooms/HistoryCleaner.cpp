#include "engine/rooms/HistoryCleaner.h"

#include "common/CommitQueue.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/settings/LocalDataItemEngine.h"
#include "serialization/ArgReader.h"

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
    rooms->deleteTextMessages(roomId, m_textMessageIdsLeft.first(count));
    m_textMessageIdsLeft.remove(0, count);
    return m_textMessageIdsLeft.isEmpty();
}
