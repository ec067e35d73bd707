#include "storage/AttachmentDownloadTaskDao.h"

#include "storage/sqlite/dao/Daos.h"
#include "storage/sqlite/dao/SqlDao.h"

namespace storage_impl {

class AttachmentDownloadTaskDaoImpl final : public AttachmentDownloadTaskDao, SqlDao
{
public:
    using SqlDao::SqlDao;

    void insertOrReplaceAttachmentDownloadTask(const AttachmentDownloadTask& task) override
    {
        store("INSERT OR REPLACE INTO ATTACHMENT_DOWNLOAD_TASK VALUES (?, ?, ?)", task);
    }

    void deleteAttachmentDownloadTaskByAttachmentId(qint64 attachmentId) override
    {
        exec("DELETE FROM ATTACHMENT_DOWNLOAD_TASK WHERE ATTACHMENT_ID = ?", attachmentId);
    }

    AttachmentDownloadTask findAttachmentDownloadTaskByAttachmentId(qint64 attachmentId) override
    {
        return first<AttachmentDownloadTask>("SELECT * FROM ATTACHMENT_DOWNLOAD_TASK WHERE ATTACHMENT_ID = ?",
                                             attachmentId);
    }

    QList<AttachmentDownloadTask> selectAllAttachmentDownloadTasks() override
    {
        return all<AttachmentDownloadTask>("SELECT * FROM ATTACHMENT_DOWNLOAD_TASK");
    }
};

std::unique_ptr<AttachmentDownloadTaskDao> createAttachmentDownloadTaskDao(DaoImplNeeds* needs)
{
    return std::make_unique<AttachmentDownloadTaskDaoImpl>(needs);
}

} // namespace storage_impl
