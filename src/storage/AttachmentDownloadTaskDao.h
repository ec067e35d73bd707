// The download tasks of attachments, at most one each.
#pragma once

#include "model/attachments/AttachmentDownloadTask.h"

class AttachmentDownloadTaskDao
{
public:
    virtual ~AttachmentDownloadTaskDao() = default;

    virtual void insertOrReplaceAttachmentDownloadTask(const AttachmentDownloadTask& task) = 0;
    virtual void deleteAttachmentDownloadTaskByAttachmentId(qint64 attachmentId) = 0;
    virtual AttachmentDownloadTask findAttachmentDownloadTaskByAttachmentId(qint64 attachmentId) = 0;
    virtual QList<AttachmentDownloadTask> selectAllAttachmentDownloadTasks() = 0;
};
