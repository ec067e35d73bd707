#include "storage_cache/impl/messages/TextMessageCache.h"

#include "storage_cache/impl/StorageCacheUtil.h"

#include <QDebug>

namespace storage_cache_impl {

namespace {

// Copies share their text, so as a rule its length does not matter.
bool isSameText(const QString& a, const QString& b)
{
    return a.size() == b.size() && (a.constData() == b.constData() || a == b);
}

qsizetype limited(qsizetype count, int limit)
{
    return limit < 0 ? count : std::min<qsizetype>(count, limit);
}

} // namespace

TextMessageCache::TextMessageCache(TextMessageDao* dao, UserDao* users, RoomDao* rooms,
                                   UserToRoomRelationDao* memberships)
    : m_dao(dao),
      m_hash(dao),
      m_lists(dao, users, rooms, memberships),
      m_authors(dao, rooms),
      m_negativeParents(dao, rooms),
      m_issues(dao, rooms),
      m_preloader(dao, &m_lists, &m_authors)
{
}

void TextMessageCache::insertTextMessage(const TextMessage& message)
{
    if (insertTextMessageIfNew(message))
        return;
    if (m_dao->findTextMessageByTextMessageId(message.m_textMessageId).isNull())
        qCritical() << "Could not insert TextMessage into database";
    else
        qCritical() << "TextMessage already exists in database.";
}

bool TextMessageCache::insertTextMessageIfNew(const TextMessage& message)
{
    if (!m_dao->insertTextMessageIfNew(message))
        return false;
    forEachCache([&](auto& cache) { cache.onInserted(message); });
    return true;
}

// The caches are told what the database gives back: a text that is no valid Unicode, for one, does not come
// back as it went in.
void TextMessageCache::updateTextMessage(const TextMessage& message)
{
    const TextMessage old = m_hash.find(message.m_textMessageId);
    if (old.isNull()) {
        qCritical() << "TextMessage not found in database.";
        return;
    }
    if (TextMessage::isEqualByDatabaseKeysAndParent(message, old)
        && message.m_createdUtcMillis == old.m_createdUtcMillis && isSameText(message.m_text, old.m_text)) {
        m_dao->updateAllButText(message);
        TextMessage stored = message;
        stored.m_properties = TextMessageProperties::fromByteArray(message.m_properties.toByteArray());
        return forEachCache([&](auto& cache) { cache.onUpdated(stored, old); });
    }
    m_dao->updateTextMessage(message);
    const TextMessage stored = m_dao->findTextMessageByTextMessageId(message.m_textMessageId);
    if (stored != message)
        qCritical() << "Could not update TextMessage in database.";
    if (stored.isNull())
        forEachCache([&](auto& cache) { cache.onDeleted(old); });
    else
        forEachCache([&](auto& cache) { cache.onUpdated(stored, old); });
}

void TextMessageCache::deleteTextMessageByTextMessageId(qint64 textMessageId)
{
    const TextMessage old = m_hash.find(textMessageId);
    if (old.isNull()) {
        qCritical() << "TextMessage not found in database.";
        return;
    }
    m_dao->deleteTextMessageByTextMessageId(textMessageId);
    forEachCache([&](auto& cache) { cache.onDeleted(old); });
}

// They may lie in any room. Many are seldom deleted at once.
void TextMessageCache::deleteTextMessagesByUserId(qint64 userId)
{
    constexpr qsizetype MaxCountOneByOne = 1000;
    const FlatSet<qint64> ids = m_dao->selectTextMessageIdsByUserId(userId);
    if (ids.size() > MaxCountOneByOne) {
        clear();
        m_dao->deleteTextMessagesByUserId(userId);
        return;
    }
    for (const qint64 id : ids)
        deleteTextMessageByTextMessageId(id);
}

void TextMessageCache::deleteTextMessagesByRoomId(qint64 roomId)
{
    forgetMessages(m_lists.lastModified().get(roomId).entityIds());
    m_dao->deleteTextMessagesByRoomId(roomId);
    m_lists.onRoomEmptied(roomId);
    m_authors.forgetRoom(roomId);
    m_negativeParents.forgetRoom(roomId);
    m_issues.clear();
    m_preloader.leaveOut(roomId);
}

void TextMessageCache::deleteTextMessagesByRoomIdAndTextMessageIdRange(qint64 roomId,
                                                                       const EntityIdRange& range)
{
    clear();
    m_dao->deleteTextMessagesByRoomIdAndTextMessageIdRange(roomId, range);
}

void TextMessageCache::setTextMessageReadTimestampsByTextMessageIds(const FlatSet<qint64>& textMessageIds,
                                                                    qint64 userId, qint64 readUtcMillis)
{
    m_dao->setTextMessageReadTimestampsByTextMessageIds(textMessageIds, userId, readUtcMillis);
    forgetMessages(textMessageIds);
    m_lists.unread().removeAllTextMessageIds(userId, textMessageIds);
}

FlatSet<qint64> TextMessageCache::setReadTimestampsForUnreadTextMessagesInRoom(qint64 roomId, qint64 userId,
                                                                               qint64 readUtcMillis)
{
    const FlatSet<qint64> markedIds =
        m_dao->setReadTimestampsForUnreadTextMessagesInRoom(roomId, userId, readUtcMillis);
    forgetMessages(markedIds);
    m_lists.unread().removeTextMessageIdsByUserIdAndRoomId(userId, roomId);
    return markedIds;
}

TextMessageSet TextMessageCache::selectPreviousTextMessagesInRoom(qint64 roomId, qint64 parentId,
                                                                  qint64 boundaryId, int limit)
{
    return selectInThread(roomId, parentId, [=](const FlatSet<qint64>& ids) {
        const auto end = ids.lowerBound(boundaryId);
        return QList<qint64>(end - limited(end - ids.begin(), limit), end);
    });
}

TextMessageSet TextMessageCache::selectNextTextMessagesInRoom(qint64 roomId, qint64 parentId,
                                                              qint64 boundaryId, int limit)
{
    return selectInThread(roomId, parentId, [=](const FlatSet<qint64>& ids) {
        const auto begin = std::upper_bound(ids.begin(), ids.end(), boundaryId);
        return QList<qint64>(begin, begin + limited(ids.end() - begin, limit));
    });
}

// Asked for every room in a list of rooms, most of which nobody has opened: they need no chart for this.
TextMessage TextMessageCache::lastTopLevelTextMessageInRoom(qint64 roomId)
{
    const DiscussionChart* chart = m_lists.discussions().peek(roomId);
    if (!chart)
        return m_dao->lastTopLevelTextMessageInRoom(roomId);
    const FlatSet<qint64>& ids = chart->m_topLevelTextMessageIds;
    return ids.isEmpty() ? TextMessage() : m_hash.find(ids.last());
}

EntityIdRange TextMessageCache::topLevelTextMessageIdRangeByRoomIdAndCreatedTimeRange(qint64 roomId,
                                                                                      const TimeRange& span)
{
    const DiscussionChart& chart = m_lists.discussions().get(roomId);
    const IdToTimeMap& created = chart.m_textMessageIdToCreatedUtcMillisMap;

    // To the chart a negative parent id is no parent either. Here only 0 counts.
    const auto isTopLevel = [&](qint64 id) {
        return chart.m_topLevelTextMessageIds.contains(id) && m_hash.find(id).m_parentTextMessageId == 0;
    };
    const auto first = std::find_if(created.begin(), created.end(), [&](const IdAndTime& message) {
        return message.utcMillis >= span.m_fromUtcInMillis && isTopLevel(message.id);
    });
    const std::reverse_iterator newest(created.end());
    const std::reverse_iterator beforeOldest(created.begin());
    const auto last = std::find_if(newest, beforeOldest, [&](const IdAndTime& message) {
        return message.utcMillis < span.m_toUtcInMillis && isTopLevel(message.id);
    });
    return first == created.end() || last == beforeOldest ? EntityIdRange()
                                                          : EntityIdRange::of(first->id, last->id);
}

void TextMessageCache::clear()
{
    forEachCache([](auto& cache) { cache.clear(); });
}

QByteArray TextMessageCache::toByteArray()
{
    ArgList args;
    args.appendByteArray(m_lists.unread().toByteArray());
    args.appendByteArray(m_lists.discussions().toByteArray());
    args.appendByteArray(m_lists.checksums().toByteArray());
    return args.data();
}

bool TextMessageCache::fromByteArray(QByteArrayView bytes)
{
    ArgReader reader(bytes);
    return m_lists.unread().fromByteArray(reader.nextByteArrayView())
           && m_lists.discussions().fromByteArray(reader.nextByteArrayView())
           && m_lists.checksums().fromByteArray(reader.nextByteArrayView())
           && StorageCacheUtil::hasSucceeded(reader);
}

QString TextMessageCache::toString()
{
    return ToStringHelper("TextMessageCache")
        .append("m_textMessageHash.size()", m_hash.size())
        .append("m_textMessageIdToLastModifiedCache.size()", m_lists.lastModified().size())
        .append("m_unreadTextMessagesSummaryCache.size()", m_lists.unread().size())
        .append("m_textMessageSummaryChecksumCache.size()", m_lists.checksums().size())
        .append("m_userIdsByRoomIdCache.size()", m_authors.size())
        .append("m_discussionChartCache.size()", m_lists.discussions().size())
        .append("m_issueChartCache.size()", m_issues.size())
        .toString();
}

TextMessageSet TextMessageCache::selectInThread(qint64 roomId, qint64 parentId, const auto& pickIds)
{
    if (parentId < 0)
        return m_hash.select(pickIds(m_negativeParents.get(roomId).value(parentId)));
    const DiscussionChart& chart = m_lists.discussions().get(roomId);
    if (parentId > 0)
        return m_hash.select(pickIds(chart.childrenTextMessageIds(parentId)));

    // To the chart a negative parent id is no parent either. There are hardly any, and finding them takes a
    // walk through the room: only who meets one pays for that.
    const TextMessageSet messages = m_hash.select(pickIds(chart.m_topLevelTextMessageIds));
    if (std::ranges::all_of(messages, [](const auto& message) { return message.m_parentTextMessageId == 0; }))
        return messages;
    QList<qint64> othersIds;
    for (const FlatSet<qint64>& ids : m_negativeParents.get(roomId))
        othersIds.append(ids.toList());
    return m_hash.select(pickIds(chart.m_topLevelTextMessageIds.without(othersIds)));
}

void TextMessageCache::forgetMessages(const FlatSet<qint64>& textMessageIds)
{
    for (const qint64 id : textMessageIds)
        m_hash.forget(id);
}

} // namespace storage_cache_impl
