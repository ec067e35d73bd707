// A message in a room. With a parent it is a comment in the discussion under that message.
#pragma once

#include "model/messages/TextMarkupType.h"
#include "model/messages/TextMessageProperties.h"
#include "model/messages/TextMessageType.h"

struct TextMessage : ListRecord<TextMessage>
{
    // A message that does not fit into a response could never be synchronised. What an author writes must
    // stay below this serializedSize(), which leaves room for the read marks of 30,000 users.
    static constexpr qsizetype MaxAcceptedSize = 7'000'000;

    qint64 m_textMessageId = 0;
    qint64 m_userId = 0;
    qint64 m_roomId = 0;
    qint64 m_parentTextMessageId = 0;
    TextMessageType m_textMessageType;
    TextMarkupType m_textMarkupType;
    QString m_text;
    TextMessageProperties m_properties;
    qint64 m_createdUtcMillis = 0;
    qint64 m_lastModifiedUtcMillis = 0;

    FIELDS(m_textMessageId, m_userId, m_roomId, m_parentTextMessageId, m_textMessageType, m_textMarkupType,
           m_text, m_properties, m_createdUtcMillis, m_lastModifiedUtcMillis)

    static bool isParentTextMessageIdDefined(qint64 parentTextMessageId) { return parentTextMessageId > 0; }
    bool isComment() const { return isParentTextMessageIdDefined(m_parentTextMessageId); }

    // Compares what no update may change: the id, the room, the author and the parent.
    static bool isEqualByDatabaseKeysAndParent(const TextMessage& a, const TextMessage& b);

    // Marks the message as changed now, and as read by this user alone.
    void makeUnread(qint64 userId);

    // The bytes that it takes in the byte form of a set, without writing them.
    qsizetype serializedSize() const;
};

Q_DECLARE_TYPEINFO(TextMessage, Q_RELOCATABLE_TYPE);

inline qint64 primaryKey(const TextMessage& message)
{
    return message.m_textMessageId;
}
