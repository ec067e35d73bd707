#include "model/messages/DiscussionChart.h"

#include "model/messages/TextMessage.h"
#include "serialization/MapItems.h"

#include <QDebug>
#include <QSet>

namespace {

IdToTimeMap readCreatedTimes(ArgReader& reader)
{
    QList<IdAndTime> times;
    while (reader.hasNext())
        times.append({reader.nextInt64(), reader.nextInt64()});
    return IdToTimeMap(std::move(times));
}

} // namespace

FlatSet<qint64> DiscussionChart::childrenTextMessageIds(qint64 textMessageId) const
{
    return m_topLevelToChildrenMap.value(textMessageId);
}

// Any member can make a chain of replies as long as he likes, or close it into a ring.
QList<qint64> DiscussionChart::withReplies(QList<qint64> textMessageIds) const
{
    QSet<qint64> known(textMessageIds.begin(), textMessageIds.end());
    for (qsizetype i = 0; i < textMessageIds.size(); ++i) {
        for (const qint64 replyId : childrenTextMessageIds(textMessageIds[i])) {
            if (!known.contains(replyId)) {
                known.insert(replyId);
                textMessageIds.append(replyId);
            }
        }
    }
    std::ranges::reverse(textMessageIds);
    return textMessageIds;
}

// In most rooms every parent stands at the top level, and then this is one search for each.
FlatSet<qint64> DiscussionChart::unreachableTextMessageIds() const
{
    QSet<qint64> unreachedParentIds;
    for (const qint64 parentId : m_topLevelToChildrenMap.keys()) {
        if (!m_topLevelTextMessageIds.contains(parentId))
            unreachedParentIds.insert(parentId);
    }
    if (unreachedParentIds.isEmpty())
        return {};

    QList<qint64> reachedParentIds;
    const auto reach = [&](const FlatSet<qint64>& ids) {
        for (const qint64 id : ids) {
            if (unreachedParentIds.remove(id))
                reachedParentIds.append(id);
        }
    };
    for (const auto& [parentId, children] : m_topLevelToChildrenMap.asKeyValueRange()) {
        if (m_topLevelTextMessageIds.contains(parentId))
            reach(children);
    }
    for (qsizetype i = 0; i < reachedParentIds.size(); ++i)
        reach(childrenTextMessageIds(reachedParentIds[i]));

    QList<qint64> ids;
    for (const qint64 parentId : std::as_const(unreachedParentIds))
        ids.append(childrenTextMessageIds(parentId).toList());
    return ids;
}

QList<qint64> DiscussionChart::allTextMessageIdsSortedInTreeOrder() const
{
    QList<qint64> ids;
    for (const qint64 topLevelId : m_topLevelTextMessageIds)
        ids << topLevelId << childrenTextMessageIds(topLevelId).toList();
    return ids;
}

void DiscussionChart::insertStored(qint64 textMessageId, qint64 parentTextMessageId, qint64 createdUtcMillis)
{
    if (TextMessage::isParentTextMessageIdDefined(parentTextMessageId))
        m_topLevelToChildrenMap[parentTextMessageId].insert(textMessageId);
    else
        m_topLevelTextMessageIds.insert(textMessageId);
    m_textMessageIdToCreatedUtcMillisMap.insert(textMessageId, createdUtcMillis);
}

void DiscussionChart::onTextMessageInsertedOrUpdated_usedByDiscussionChartCacheOnly(
    const TextMessage& message)
{
    if (!mayBeChangedBy(message))
        return;
    const qint64 id = message.m_textMessageId;
    m_topLevelTextMessageIds.insert(message.isComment() ? message.m_parentTextMessageId : id);
    if (message.isComment())
        m_topLevelToChildrenMap[message.m_parentTextMessageId].insert(id);
    m_textMessageIdToCreatedUtcMillisMap.insert(id, message.m_createdUtcMillis);
}

void DiscussionChart::onTextMessageDeleted_usedByDiscussionChartCacheOnly(const TextMessage& message)
{
    if (!mayBeChangedBy(message))
        return;
    const qint64 id = message.m_textMessageId;
    m_topLevelTextMessageIds.remove(id);
    if (message.isComment()) {
        FlatSet<qint64>& siblings = m_topLevelToChildrenMap[message.m_parentTextMessageId];
        siblings.remove(id);
        if (siblings.isEmpty())
            m_topLevelToChildrenMap.remove(message.m_parentTextMessageId);
    }
    m_textMessageIdToCreatedUtcMillisMap.remove(id);
}

bool DiscussionChart::mayBeChangedBy(const TextMessage& message) const
{
    if (m_isNull) {
        qCritical() << "The modifier method cannot be called on a null DiscussionChart.";
        return false;
    }
    if (message.m_roomId != m_roomId) {
        qCritical() << "Wrong roomId";
        return false;
    }
    return true;
}

QByteArray DiscussionChart::toByteArray() const
{
    if (m_isNull)
        return {};
    ArgList args;
    args.appendInt64(m_roomId);
    args.appendInt64List(m_topLevelTextMessageIds);
    args.appendByteArrayOf([&] { writeEntries(args, m_topLevelToChildrenMap); });
    args.appendByteArrayOf([&] {
        for (const auto& [id, createdUtcMillis] : m_textMessageIdToCreatedUtcMillisMap) {
            args.appendInt64(id);
            args.appendInt64(createdUtcMillis);
        }
    });
    return args.data();
}

DiscussionChart DiscussionChart::fromByteArray(const QByteArray& bytes)
{
    if (bytes.isEmpty())
        return {};
    ArgReader reader(bytes);
    const qint64 roomId = reader.nextInt64();
    const FlatSet<qint64> topLevelIds = reader.nextInt64List();
    ArgReader children(reader.nextByteArrayView());
    ArgReader times(reader.nextByteArrayView());
    DiscussionChart chart = of(roomId, topLevelIds, QMap<qint64, FlatSet<qint64>>(), readCreatedTimes(times));
    readEntries(children, chart.m_topLevelToChildrenMap);

    for (const ArgReader* part : {&children, &times, &reader}) {
        if (part->hasError()) {
            qCritical() << part->errorText();
            return {};
        }
    }
    return chart;
}

QString DiscussionChart::toString() const
{
    QString text = "DiscussionChart[m_roomId=" + logText(m_roomId)
                   + ", m_topLevelTextMessageIds=" + logText(m_topLevelTextMessageIds);
    for (const auto& [topLevelId, children] : m_topLevelToChildrenMap.asKeyValueRange())
        text += ", " + logText(topLevelId) + "=" + logText(children);
    return text + "]";
}
