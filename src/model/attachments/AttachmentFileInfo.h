// How much of an attachment's file the server holds, so that a client can resume an interrupted upload.
#pragma once

#include "serialization/Fields.h"

struct AttachmentFileInfo : ListRecord<AttachmentFileInfo>
{
    static constexpr bool isWrittenWhenNull = true;
    static constexpr Unreadable unreadable = Unreadable::LogsList;

    qint64 m_attachmentId = 0;
    bool m_isFileExistOnServer = false;
    qint64 m_uploadedPartSize = 0;
    QByteArray m_uploadedPartChecksum;

    FIELDS(m_attachmentId, m_isFileExistOnServer, m_uploadedPartSize, m_uploadedPartChecksum)

    QString toString() const { return ToStringHelper("AttachmentFileInfo", Record::toString()).toString(); }
};
