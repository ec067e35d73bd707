/*
 * Builds the log text of a picture, in which the image appears only as its length in bytes, never
 * its content.
 */
#include "model/users/UserPicture.h"

QString UserPicture::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_isNull))
        .append(LOG_PAIR(m_userId))
        .append(LOG_PAIR(m_imageData.length()))
        .append(LOG_PAIR(m_properties))
        .append(LOG_PAIR(m_createdUtcMillis))
        .append(LOG_PAIR(m_lastModifiedUtcMillis))
        .toString();
}
