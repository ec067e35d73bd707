/*
 * Decides whether news of read marks goes to all listeners at once or waits in a queue, by
 * weighing its cost in bytes against the time that earlier news still takes. Only the ids wait:
 * tellNext() reads the messages anew, so several marks on one message end in one event. m_waiting
 * and m_waitingIds hold the same ids and must change together.
 */
#include "engine/messages/ReadMarkNews.h"

#include "common/CommitQueue.h"
#include "engine/Engine.h"
#include "engine/EngineEvents.h"
#include "storage/Storage.h"
#include "storage/TextMessageDao.h"

#include <QScopeGuard>

namespace {

constexpr qint64 Everybody = 0;

constexpr qsizetype MaxMessagesTogether = 100;
constexpr qsizetype MaxSizeTogether = 100'000;

} // namespace

ReadMarkNews::ReadMarkNews(const EngineContext& context) : SubEngine(context)
{
    // Not what others are still writing: if that were lost, so would be the news.
    m_next.setSingleShot(true);
    m_next.callOnTimeout([this] { m_engine->commitQueue()->inOrder(&m_next, [this] { tellNext(); }); });
}

void ReadMarkNews::tell(const TextMessageSet& messages, const TextMessageSet& oldMessages,
                        qint64 readerUserId)
{
    const bool isForEverybody = mayTellAtOnce(messages);
    if (!isForEverybody)
        tellLater(messages);
    announce(
        TextMessagesUpdatedEngineEvent(messages, oldMessages, isForEverybody ? Everybody : readerUserId));
}

bool ReadMarkNews::mayTellAtOnce(const TextMessageSet& messages)
{
    const auto isWaiting = [this](const auto& message) {
        return m_waitingIds.contains(message.m_textMessageId);
    };
    // A single waiting message makes the whole set wait, even a cheap one.
    if (std::ranges::any_of(messages, isWaiting))
        return false;
    const qint64 cost = costOf(messages);
    if (cost < CheapBytes)
        return true;
    if (!m_paidOff.hasExpired())
        return false;
    // For example, a message of 2,000 bytes with 300 listeners costs 600,000 bytes and holds back
    // the next costly news for 30 ms.
    m_paidOff.setRemainingTime(cost / BytesPerMs);
    return true;
}

qint64 ReadMarkNews::costOf(const TextMessageSet& messages) const
{
    QHash<qint64, qint64> sizeByRoomId;
    for (const TextMessage& message : messages)
        sizeByRoomId[message.m_roomId] += message.serializedSize();
    qint64 cost = 0;
    for (const auto& [roomId, size] : sizeByRoomId.asKeyValueRange())
        cost += size * m_countListeners(roomId);
    return cost;
}

void ReadMarkNews::tellLater(const TextMessageSet& messages)
{
    for (const TextMessage& message : messages) {
        if (m_waitingIds.contains(message.m_textMessageId))
            continue;
        m_waitingIds.insert(message.m_textMessageId);
        m_waiting.push_back({message.m_textMessageId, QDeadlineTimer(LongestWaitMs)});
    }
    scheduleNext();
}

void ReadMarkNews::scheduleNext()
{
    // The front has the earliest end, as all wait equally long. A deadline that has passed gives
    // 0, so the timer fires as soon as the event loop allows.
    if (!m_waiting.empty() && !m_next.isActive())
        m_next.start(int(std::min(m_paidOff, m_waiting.front().m_end).remainingTime()));
}

// Several small messages have one event, as if one reader had marked them together.
void ReadMarkNews::tellNext()
{
    const auto goOnEvenIfItThrows = qScopeGuard([this] { scheduleNext(); });
    TextMessageSet messages;
    qsizetype size = 0;
    // The limits are checked before a message is added, so one that is larger than MaxSizeTogether
    // still goes out, alone or as the last of its event.
    while (!m_waiting.empty() && messages.size() < MaxMessagesTogether && size < MaxSizeTogether) {
        const qint64 id = m_waiting.front().m_textMessageId;
        m_waiting.pop_front(); // first, since what cannot be read would come up again and again
        m_waitingIds.remove(id);
        const TextMessage message = m_storage->textMessageDao()->findTextMessageByTextMessageId(id);
        if (message.isNull())
            continue;
        messages.insert(message);
        size += message.serializedSize();
    }
    if (messages.isEmpty())
        return;
    m_paidOff.setRemainingTime(costOf(messages) / BytesPerMs);
    // The state before the marks was not kept, so the same messages stand for old and new.
    announce(TextMessagesUpdatedEngineEvent(messages, messages, Everybody));
}
