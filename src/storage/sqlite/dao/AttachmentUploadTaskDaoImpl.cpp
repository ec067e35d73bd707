#include "storage/AttachmentUploadTaskDao.h"

#include "storage/sqlite/dao/Daos.h"
#include "storage/sqlite/dao/SqlDao.h"

namespace storage_impl {

class AttachmentUploadTaskDaoImpl final : public AttachmentUploadTaskDao, SqlDao
{
public:
    using SqlDao::SqlDao;

    void insertOrReplaceAttachmentUploadTask(const AttachmentUploadTask& task) override
    {
        store("INSERT OR REPLACE INTO ATTACHMENT_UPLOAD_TASK VALUES (?, ?, ?)", task);
    }

    void deleteAttachmentUploadTaskByAttachmentId(qint64 attachmentId) override
    {
        exec("DELETE FROM ATTACHMENT_UPLOAD_TASK WHERE ATTACHMENT_ID = ?", attachmentId);
    }

    AttachmentUploadTask findAttachmentUploadTaskByAttachmentId(qint64 attachmentId) override
    {
        return first<AttachmentUploadTask>("SELECT * FROM ATTACHMENT_UPLOAD_TASK WHERE ATTACHMENT_ID = ?",
                                           attachmentId);
    }

    QList<AttachmentUploadTask> selectAllAttachmentUploadTasks() override
    {
        return all<AttachmentUploadTask>("SELECT * FROM ATTACHMENT_UPLOAD_TASK");
    }
};

std::unique_ptr<AttachmentUploadTaskDao> createAttachmentUploadTaskDao(DaoImplNeeds* needs)
{
    return std::make_unique<AttachmentUploadTaskDaoImpl>(needs);
}

} // namespace storage_impl
