// Names the local file that an attachment is being fetched into. An attachment has at most one such task.
#pragma once

#include "common/Record.h"

class AttachmentDownloadTaskState : public EnumValue<AttachmentDownloadTaskState>
{
public:
    enum Value : qint8 { Active = 1, Paused, Completed };
    static constexpr EnumRow rows[] = {{Active, "Active"}, {Paused, "Paused"}, {Completed, "Completed"}};

    constexpr AttachmentDownloadTaskState(Value value = Active) : EnumValue(value) {}
};

struct AttachmentDownloadTask : NullableRecord<AttachmentDownloadTask>
{
    qint64 m_attachmentId = 0;
    QString m_filePathName;
    AttachmentDownloadTaskState m_state;

    FIELDS(m_attachmentId, m_filePathName, m_state)
};
