// The shape of one room's history: which messages stand at the top level, which comments each of them has,
// and when each was created. The cache keeps it in step with the room and saves it in its snapshot.
#pragma once

#include "common/Record.h"
#include "model/sync/IdToTimeMap.h"

struct TextMessage;

struct DiscussionChart : NullableRecord<DiscussionChart>
{
    qint64 m_roomId = 0;
    FlatSet<qint64> m_topLevelTextMessageIds;
    QMap<qint64, FlatSet<qint64>> m_topLevelToChildrenMap; // holds no empty set
    IdToTimeMap m_textMessageIdToCreatedUtcMillisMap;      // of comments too

    FIELDS(m_roomId, m_topLevelTextMessageIds, m_topLevelToChildrenMap, m_textMessageIdToCreatedUtcMillisMap)

    bool hasChildren(qint64 textMessageId) const { return m_topLevelToChildrenMap.contains(textMessageId); }
    FlatSet<qint64> childrenTextMessageIds(qint64 textMessageId) const;

    // With all replies below them. Those found under a message come before it.
    QList<qint64> withReplies(QList<qint64> textMessageIds) const;

    // Comments to which no way leads from the top level of this room: what they answer has gone, or lies in
    // another room, or they answer each other. Nobody comes upon them.
    FlatSet<qint64> unreachableTextMessageIds() const;

    // Each top-level id, followed by those of its comments.
    QList<qint64> allTextMessageIdsSortedInTreeOrder() const;

    // A message as the database has it.
    void insertStored(qint64 textMessageId, qint64 parentTextMessageId, qint64 createdUtcMillis);

    // A comment puts its parent among the top-level ids unchecked: that id may be missing, a comment itself,
    // or of another room.
    void onTextMessageInsertedOrUpdated_usedByDiscussionChartCacheOnly(const TextMessage& message);

    // The comments of a top-level message stay until they are deleted themselves.
    void onTextMessageDeleted_usedByDiscussionChartCacheOnly(const TextMessage& message);

    // Unreadable bytes are logged and give a null chart.
    QByteArray toByteArray() const;
    static DiscussionChart fromByteArray(const QByteArray& bytes);

    QString toString() const;

private:
    bool mayBeChangedBy(const TextMessage& message) const;
};
