// The upload and the download tasks of attachments, at most one of each kind for an attachment. The server
// creates none; it removes those that a database brings along.
#pragma once

#include "engine/SubEngine.h"
#include "model/attachments/AttachmentDownloadTask.h"
#include "model/attachments/AttachmentUploadTask.h"

#include <QTimer>

template<class Task>
class AttachmentTaskEngine : public SubEngine
{
public:
    using SubEngine::SubEngine;

    bool createTask(const Task& task);
    bool updateTask(const Task& task);
    bool deleteTaskByAttachmentId(qint64 attachmentId);
    // An attachment without a task is no failure here.
    void deleteTasksByAttachmentIds(const FlatSet<qint64>& attachmentIds);

    Task findTaskByAttachmentId(qint64 attachmentId) const;
    QList<Task> tasks() const;
};

class AttachmentUploadTaskEngine : public AttachmentTaskEngine<AttachmentUploadTask>
{
public:
    using AttachmentTaskEngine::AttachmentTaskEngine;
};

class AttachmentDownloadTaskEngine : public AttachmentTaskEngine<AttachmentDownloadTask>
{
public:
    AttachmentDownloadTaskEngine(const EngineContext& context, int danglingTaskCheckMs);

    // The completed ones whose file is gone or has another size than the attachment. Runs by a timer.
    void deleteDanglingAttachmentDownloadTasks();

private:
    bool isDangling(const AttachmentDownloadTask& task) const;

    QTimer m_danglingTaskTimer;
};
