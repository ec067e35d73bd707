/*
 * Keeps the upload and download tasks of attachments in the storage through one template, with
 * Kind<Task> leading each call to the right dao and events. A change first looks up what is
 * stored, then writes, then announces, so a refused call does neither of the last two. Nothing is
 * cached here, and each lookup goes to the dao. The download engine adds a timer that deletes
 * completed tasks whose file no longer fits the attachment.
 */
#include "engine/attachments/AttachmentTaskEngines.h"

#include "engine/EngineError.h"
#include "engine/EngineEvents.h"
#include "storage/AttachmentDao.h"
#include "storage/AttachmentDownloadTaskDao.h"
#include "storage/AttachmentUploadTaskDao.h"
#include "storage/Storage.h"

#include <QFileInfo>

namespace {

// All that differs between the two kinds of tasks.
template<class Task>
struct Kind;

template<>
struct Kind<AttachmentUploadTask>
{
    using Created = AttachmentUploadTaskCreatedEngineEvent;
    using Updated = AttachmentUploadTaskUpdatedEngineEvent;
    using Deleted = AttachmentUploadTaskDeletedEngineEvent;

    static AttachmentUploadTaskDao* dao(Storage* storage) { return storage->attachmentUploadTaskDao(); }
    // Pointers to member functions, because the two daos name the same operation differently.
    // std::invoke calls them on what dao() returns.
    static constexpr auto store = &AttachmentUploadTaskDao::insertOrReplaceAttachmentUploadTask;
    static constexpr auto remove = &AttachmentUploadTaskDao::deleteAttachmentUploadTaskByAttachmentId;
    static constexpr auto find = &AttachmentUploadTaskDao::findAttachmentUploadTaskByAttachmentId;
    static constexpr auto selectAll = &AttachmentUploadTaskDao::selectAllAttachmentUploadTasks;
};

template<>
struct Kind<AttachmentDownloadTask>
{
    using Created = AttachmentDownloadTaskCreatedEngineEvent;
    using Updated = AttachmentDownloadTaskUpdatedEngineEvent;
    using Deleted = AttachmentDownloadTaskDeletedEngineEvent;

    static AttachmentDownloadTaskDao* dao(Storage* storage) { return storage->attachmentDownloadTaskDao(); }
    static constexpr auto store = &AttachmentDownloadTaskDao::insertOrReplaceAttachmentDownloadTask;
    static constexpr auto remove = &AttachmentDownloadTaskDao::deleteAttachmentDownloadTaskByAttachmentId;
    static constexpr auto find = &AttachmentDownloadTaskDao::findAttachmentDownloadTaskByAttachmentId;
    static constexpr auto selectAll = &AttachmentDownloadTaskDao::selectAllAttachmentDownloadTasks;
};

template<class Task>
QString notFoundText()
{
    return typeName<Task>() + " not found by attachmentId=";
}

} // namespace

template<class Task>
bool AttachmentTaskEngine<Task>::createTask(const Task& task)
{
    // Only the creation demands an existing attachment. It is kept because the event carries it
    // along with the task.
    const Attachment attachment =
        m_storage->attachmentDao()->findAttachmentByAttachmentId(task.m_attachmentId);
    if (attachment.isNull())
        return refuse(EngineError::msgAttachmentNotFoundByAttachmentId(task.m_attachmentId));
    // The store call inserts or replaces, so without this check a second task would overwrite the
    // first and still be announced as created.
    if (!findTaskByAttachmentId(task.m_attachmentId).isNull())
        return refuse(typeName<Task>() + " already exists with attachmentId=", task.m_attachmentId);

    std::invoke(Kind<Task>::store, Kind<Task>::dao(m_storage), task);
    announce(typename Kind<Task>::Created(task, attachment));
    return true;
}

template<class Task>
bool AttachmentTaskEngine<Task>::updateTask(const Task& task)
{
    // Read before the write, since the event carries the old state beside the new one.
    const Task stored = findTaskByAttachmentId(task.m_attachmentId);
    if (stored.isNull())
        return refuse(notFoundText<Task>(), task.m_attachmentId);

    std::invoke(Kind<Task>::store, Kind<Task>::dao(m_storage), task);
    announce(typename Kind<Task>::Updated(task, stored));
    return true;
}

template<class Task>
bool AttachmentTaskEngine<Task>::deleteTaskByAttachmentId(qint64 attachmentId)
{
    // Read before the removal, as the event still needs the whole task and not just its id.
    const Task stored = findTaskByAttachmentId(attachmentId);
    if (stored.isNull())
        return refuse(notFoundText<Task>(), attachmentId);

    std::invoke(Kind<Task>::remove, Kind<Task>::dao(m_storage), attachmentId);
    announce(typename Kind<Task>::Deleted(stored));
    return true;
}

template<class Task>
void AttachmentTaskEngine<Task>::deleteTasksByAttachmentIds(const FlatSet<qint64>& attachmentIds)
{
    // Goes over the tasks and not over the given ids, so an id without a task never reaches the
    // call that would refuse it. The list is a copy, which the deletions do not disturb.
    for (const Task& task : tasks()) {
        if (attachmentIds.contains(task.m_attachmentId))
            deleteTaskByAttachmentId(task.m_attachmentId);
    }
}

template<class Task>
Task AttachmentTaskEngine<Task>::findTaskByAttachmentId(qint64 attachmentId) const
{
    return std::invoke(Kind<Task>::find, Kind<Task>::dao(m_storage), attachmentId);
}

template<class Task>
QList<Task> AttachmentTaskEngine<Task>::tasks() const
{
    return std::invoke(Kind<Task>::selectAll, Kind<Task>::dao(m_storage));
}

// The template's methods are defined here and not in the header, so other files can link only to
// the kinds instantiated here. A further kind needs its own line, and its own Kind.
template class AttachmentTaskEngine<AttachmentUploadTask>;
template class AttachmentTaskEngine<AttachmentDownloadTask>;

AttachmentDownloadTaskEngine::AttachmentDownloadTaskEngine(const EngineContext& context,
                                                           int danglingTaskCheckMs)
    : AttachmentTaskEngine(context)
{
    // The timer repeats, and first fires after danglingTaskCheckMs, not at once. As a member it
    // ends with the engine that the lambda points to.
    m_danglingTaskTimer.callOnTimeout([this] { deleteDanglingAttachmentDownloadTasks(); });
    m_danglingTaskTimer.start(danglingTaskCheckMs);
}

void AttachmentDownloadTaskEngine::deleteDanglingAttachmentDownloadTasks()
{
    for (const AttachmentDownloadTask& task : tasks()) {
        if (isDangling(task))
            deleteTaskByAttachmentId(task.m_attachmentId);
    }
}

bool AttachmentDownloadTaskEngine::isDangling(const AttachmentDownloadTask& task) const
{
    // In any other state a missing or shorter file proves nothing.
    if (task.m_state != AttachmentDownloadTaskState::Completed)
        return false;

    const QFileInfo file(task.m_filePathName);
    // True for a missing file, and also when the path leads to a directory.
    if (!file.isFile())
        return true;

    const Attachment attachment =
        m_storage->attachmentDao()->findAttachmentByAttachmentId(task.m_attachmentId);
    if (attachment.isNull()) {
        // Called for its report alone: without an attachment there is no size to compare with, so
        // the task counts as dangling.
        refuse(EngineError::msgAttachmentNotFoundByAttachmentId(task.m_attachmentId));
        return true;
    }
    // Only the sizes are compared, not the contents: for an attachment of 1000 bytes a file of 999
    // is dangling, and one of 1000 stays.
    return attachment.m_fileSize != file.size();
}
