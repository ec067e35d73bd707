// A file that hangs on a message. Its bytes are not here but in the file storage, under the attachment's id.
#pragma once

#include "model/attachments/AttachmentState.h"
#include "serialization/Fields.h"

struct AttachmentProperties : KeyedRecord<AttachmentProperties>
{
    bool m_hasThumbnail = false;

    FIELDS(m_hasThumbnail)
};

struct Attachment : ListRecord<Attachment>
{
    qint64 m_attachmentId = 0;
    qint64 m_textMessageId = 0;
    qint64 m_roomId = 0;
    AttachmentState m_attachmentState = AttachmentState::UploadFromClientToServerInProgress;
    QString m_fileName;
    qint64 m_fileSize = 0;
    QByteArray m_fileChecksum; // as the client sent it
    AttachmentProperties m_properties;
    qint64 m_createdUtcMillis = 0;
    qint64 m_lastModifiedUtcMillis = 0;

    FIELDS(m_attachmentId, m_textMessageId, m_roomId, m_attachmentState, m_fileName, m_fileSize,
           m_fileChecksum, m_properties, m_createdUtcMillis, m_lastModifiedUtcMillis)

    // Compares the ids of the attachment, its message and its room.
    static bool isEqualByDatabaseKeys(const Attachment& a, const Attachment& b);

    QString toString() const;
};

Q_DECLARE_TYPEINFO(Attachment, Q_RELOCATABLE_TYPE);

inline qint64 primaryKey(const Attachment& attachment)
{
    return attachment.m_attachmentId;
}
