// The upload tasks and the download tasks of attachments, held whole. The two differ in their names alone.
#pragma once

#include "storage/AttachmentDownloadTaskDao.h"
#include "storage/AttachmentUploadTaskDao.h"
#include "storage_cache/impl/tables/Lazy.h"

#include <QMap>

namespace storage_cache_impl {

template<class Dao, class Task, QList<Task> (Dao::*selectAll)()>
class TransferTaskCache : public Dao
{
public:
    explicit TransferTaskCache(Dao* dao) : m_dao(dao), m_tasks([dao] { return load(dao); }) {}

    void clear() { m_tasks.clear(); }

    QString toString() const
    {
        return QString("%1Cache[%2]").arg(typeName<Task>()).arg(m_tasks.peek() ? m_tasks.peek()->size() : 0);
    }

protected:
    Dao* m_dao;
    Lazy<QMap<qint64, Task>> m_tasks; // by attachment id

private:
    static QMap<qint64, Task> load(Dao* dao)
    {
        QMap<qint64, Task> tasks;
        for (const Task& task : (dao->*selectAll)())
            tasks.insert(task.m_attachmentId, task);
        return tasks;
    }
};

class AttachmentUploadTaskCache final
    : public TransferTaskCache<AttachmentUploadTaskDao, AttachmentUploadTask,
                               &AttachmentUploadTaskDao::selectAllAttachmentUploadTasks>
{
public:
    using TransferTaskCache::TransferTaskCache;

    void insertOrReplaceAttachmentUploadTask(const AttachmentUploadTask& task) override
    {
        m_dao->insertOrReplaceAttachmentUploadTask(task);
        m_tasks->insert(task.m_attachmentId, task);
    }

    void deleteAttachmentUploadTaskByAttachmentId(qint64 attachmentId) override
    {
        m_dao->deleteAttachmentUploadTaskByAttachmentId(attachmentId);
        m_tasks->remove(attachmentId);
    }

    AttachmentUploadTask findAttachmentUploadTaskByAttachmentId(qint64 attachmentId) override
    {
        return m_tasks->value(attachmentId);
    }

    QList<AttachmentUploadTask> selectAllAttachmentUploadTasks() override { return m_tasks->values(); }
};

class AttachmentDownloadTaskCache final
    : public TransferTaskCache<AttachmentDownloadTaskDao, AttachmentDownloadTask,
                               &AttachmentDownloadTaskDao::selectAllAttachmentDownloadTasks>
{
public:
    using TransferTaskCache::TransferTaskCache;

    void insertOrReplaceAttachmentDownloadTask(const AttachmentDownloadTask& task) override
    {
        m_dao->insertOrReplaceAttachmentDownloadTask(task);
        m_tasks->insert(task.m_attachmentId, task);
    }

    void deleteAttachmentDownloadTaskByAttachmentId(qint64 attachmentId) override
    {
        m_dao->deleteAttachmentDownloadTaskByAttachmentId(attachmentId);
        m_tasks->remove(attachmentId);
    }

    AttachmentDownloadTask findAttachmentDownloadTaskByAttachmentId(qint64 attachmentId) override
    {
        return m_tasks->value(attachmentId);
    }

    QList<AttachmentDownloadTask> selectAllAttachmentDownloadTasks() override { return m_tasks->values(); }
};

} // namespace storage_cache_impl
