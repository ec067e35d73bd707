// The avatar of a user, who has at most one.
#pragma once

#include "serialization/Fields.h"

// No fields so far, but it has its column and its place in messages.
struct UserPictureProperties : KeyedRecord<UserPictureProperties>
{
    FIELDS()
};

struct UserPicture : ListRecord<UserPicture>
{
    qint64 m_userId = 0;
    QByteArray m_imageData; // the image file as it was uploaded, unchecked
    UserPictureProperties m_properties;
    qint64 m_createdUtcMillis = 0;
    qint64 m_lastModifiedUtcMillis = 0;

    FIELDS(m_userId, m_imageData, m_properties, m_createdUtcMillis, m_lastModifiedUtcMillis)

    QString toString() const;
};
