#include "model/messages/TextMessage.h"

#include "common/TimeUtil.h"
#include "common/Utf8.h"

bool TextMessage::isEqualByDatabaseKeysAndParent(const TextMessage& a, const TextMessage& b)
{
    return a.m_textMessageId == b.m_textMessageId && a.m_roomId == b.m_roomId && a.m_userId == b.m_userId
           && a.m_parentTextMessageId == b.m_parentTextMessageId;
}

void TextMessage::makeUnread(qint64 userId)
{
    m_lastModifiedUtcMillis = TimeUtil::timeOfNextChange(m_lastModifiedUtcMillis);
    m_properties.m_textMessageReadTimestamps = {{userId, m_lastModifiedUtcMillis}};
}

qsizetype TextMessage::serializedSize() const
{
    constexpr qsizetype NumbersAndHeadersSize = 69;
    const qsizetype ownSize =
        m_isNull ? 0 : NumbersAndHeadersSize + utf8SizeOf(m_text) + m_properties.serializedSize();
    return arg_item::CountedHeaderSize + ownSize;
}
