// Names the local file that is being sent as an attachment. An attachment has at most one such task.
#pragma once

#include "common/Record.h"

class AttachmentUploadTaskState : public EnumValue<AttachmentUploadTaskState>
{
public:
    enum Value : qint8 { Active = 1, Paused };
    static constexpr EnumRow rows[] = {{Active, "Active"}, {Paused, "Paused"}};

    constexpr AttachmentUploadTaskState(Value value = Active) : EnumValue(value) {}
};

struct AttachmentUploadTask : NullableRecord<AttachmentUploadTask>
{
    qint64 m_attachmentId = 0;
    QString m_filePathName;
    AttachmentUploadTaskState m_state;

    FIELDS(m_attachmentId, m_filePathName, m_state)
};
