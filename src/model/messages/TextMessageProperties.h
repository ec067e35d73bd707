// The part of a message that may gain fields. Every message has all of them, whatever its type.
#pragma once

#include "model/messages/DateTimeDuration.h"
#include "model/messages/IssueStatus.h"
#include "model/messages/IssueType.h"
#include "model/messages/TextMessagePriority.h"
#include "model/messages/TextMessageUserReactions.h"
#include "model/sync/IdToTimeMap.h"
#include "serialization/Fields.h"

// Who has read a message, and when: user ids with a time each.
class TextMessageReadTimestamps : public IdToTimeMap
{
public:
    using IdToTimeMap::IdToTimeMap;

    qint64 countRead() const { return size(); }
    QList<qint64> userIds() const { return keys(); }

    // Never fails: bytes that make no whole entry are ignored.
    static TextMessageReadTimestamps fromByteArray(QByteArrayView bytes)
    {
        return TextMessageReadTimestamps(entriesOf(bytes));
    }

    QString toString() const { return "TextMessageReadTimestamps[" + entriesText() + "]"; }
};

struct TextMessageProperties : KeyedRecord<TextMessageProperties>
{
    TextMessagePriority m_priority;
    qint64 m_lastEditedUtcMillis = 0;
    TextMessageReadTimestamps m_textMessageReadTimestamps;
    IssueType m_issueType;
    IssueStatus m_issueStatus;
    FlatSet<qint64> m_issueAssignees;
    DateTimeDuration m_dateTimeDuration;
    qint64 m_repliedToTextMessageId = -1;
    TextMessageUserReactions m_textMessageUserReactions;

    FIELDS(m_priority, m_lastEditedUtcMillis, m_textMessageReadTimestamps, m_issueType, m_issueStatus,
           m_issueAssignees, m_dateTimeDuration, m_repliedToTextMessageId, m_textMessageUserReactions)

    // Decodes nothing else: for queries over many stored messages.
    static TextMessageReadTimestamps extractTextMessageReadTimestamps(QByteArrayView bytes);

    // The length of toByteArray().
    qsizetype serializedSize() const;

    // Leaves out the reactions.
    QString toString() const;
};
