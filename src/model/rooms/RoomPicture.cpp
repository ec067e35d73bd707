#include "model/rooms/RoomPicture.h"

QString RoomPicture::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_isNull))
        .append(LOG_PAIR(m_roomId))
        .append(LOG_PAIR(m_imageData.size()))
        .append(LOG_PAIR(m_properties))
        .append(LOG_PAIR(m_createdUtcMillis))
        .append(LOG_PAIR(m_lastModifiedUtcMillis))
        .toString();
}
