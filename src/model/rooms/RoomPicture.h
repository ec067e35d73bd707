// The avatar of a room, which has at most one.
#pragma once

#include "serialization/Fields.h"

// No fields so far, but it has its column and its place in messages.
struct RoomPictureProperties : KeyedRecord<RoomPictureProperties>
{
    FIELDS()
};

struct RoomPicture : ListRecord<RoomPicture>
{
    qint64 m_roomId = 0;
    QByteArray m_imageData; // the image file as it was uploaded, unchecked
    RoomPictureProperties m_properties;
    qint64 m_createdUtcMillis = 0;
    qint64 m_lastModifiedUtcMillis = 0;

    FIELDS(m_roomId, m_imageData, m_properties, m_createdUtcMillis, m_lastModifiedUtcMillis)

    QString toString() const;
};
