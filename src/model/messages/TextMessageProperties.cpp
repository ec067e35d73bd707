#include "model/messages/TextMessageProperties.h"

TextMessageReadTimestamps TextMessageProperties::extractTextMessageReadTimestamps(QByteArrayView bytes)
{
    constexpr qint16 ReadTimestampsKey = 3;
    QByteArrayView item;
    if (!ArgMap::findItems(bytes, ReadTimestampsKey, {&item, 1}))
        return {};
    return TextMessageReadTimestamps::fromByteArray(ArgReader(item).nextByteArrayView());
}

qsizetype TextMessageProperties::serializedSize() const
{
    static const qsizetype sizeOfDefaults = TextMessageProperties().toByteArray().size();
    return sizeOfDefaults + m_textMessageReadTimestamps.bytes().size()
           + m_issueAssignees.size() * qsizetype(sizeof(qint64))
           + (m_dateTimeDuration.isNull() ? 0 : DateTimeDuration::SerializedSize)
           + m_textMessageUserReactions.toByteArray().size();
}

QString TextMessageProperties::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_priority.name()))
        .append(LOG_PAIR(m_lastEditedUtcMillis))
        .append(LOG_PAIR(m_textMessageReadTimestamps))
        .append(LOG_PAIR(m_issueType.name()))
        .append(LOG_PAIR(m_issueStatus.name()))
        .append(LOG_PAIR(m_issueAssignees))
        .append(LOG_PAIR(m_dateTimeDuration.toDebugString()))
        .append(LOG_PAIR(m_repliedToTextMessageId))
        .toString();
}
