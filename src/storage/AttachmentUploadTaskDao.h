// The upload tasks of attachments, at most one each.
#pragma once

#include "model/attachments/AttachmentUploadTask.h"

class AttachmentUploadTaskDao
{
public:
    virtual ~AttachmentUploadTaskDao() = default;

    virtual void insertOrReplaceAttachmentUploadTask(const AttachmentUploadTask& task) = 0;
    virtual void deleteAttachmentUploadTaskByAttachmentId(qint64 attachmentId) = 0;
    virtual AttachmentUploadTask findAttachmentUploadTaskByAttachmentId(qint64 attachmentId) = 0;
    virtual QList<AttachmentUploadTask> selectAllAttachmentUploadTasks() = 0;
};
