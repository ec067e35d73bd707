#include "model/attachments/Attachment.h"

bool Attachment::isEqualByDatabaseKeys(const Attachment& a, const Attachment& b)
{
    return a.m_attachmentId == b.m_attachmentId && a.m_textMessageId == b.m_textMessageId
           && a.m_roomId == b.m_roomId;
}

QString Attachment::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_isNull))
        .append(LOG_PAIR(m_attachmentId))
        .append(LOG_PAIR(m_textMessageId))
        .append(LOG_PAIR(m_roomId))
        .append(LOG_PAIR(m_attachmentState.name()))
        .append(LOG_PAIR(m_fileName))
        .append(LOG_PAIR(m_fileSize))
        .append("QString(m_fileChecksum.toHex())", m_fileChecksum)
        .append(LOG_PAIR(m_properties))
        .append(LOG_PAIR(m_createdUtcMillis))
        .append(LOG_PAIR(m_lastModifiedUtcMillis))
        .toString();
}
