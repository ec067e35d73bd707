// The Storage that is one SQLite file. The writes of one pass of the event loop are one transaction: see
// TransactionAutomator.
#pragma once

#include "storage/Storage.h"

#include <memory>

namespace storage_impl {
// Only declared: a unique_ptr can hold it like this, but the constructor and the destructor have
// to stand where it is complete.
struct DaoImplNeeds;
}

class StorageImpl final : public Storage
{
public:
    // Creates what is missing of the folder, the file and the schema. Throws DataLayerException.
    explicit StorageImpl(const QString& databaseFilePathName, QObject* parent = nullptr);

    // Commits.
    ~StorageImpl() override;

    // The storage keeps the ownership of its DAOs. Callers must not delete them, nor use them
    // after the storage is gone.
    UserDao* userDao() const override { return m_userDao.get(); }
    UserPictureDao* userPictureDao() const override { return m_userPictureDao.get(); }
    RoomDao* roomDao() const override { return m_roomDao.get(); }
    RoomPictureDao* roomPictureDao() const override { return m_roomPictureDao.get(); }
    UserToRoomRelationDao* userToRoomRelationDao() const override { return m_userToRoomRelationDao.get(); }
    TextMessageDao* textMessageDao() const override { return m_textMessageDao.get(); }
    AttachmentDao* attachmentDao() const override { return m_attachmentDao.get(); }
    AttachmentUploadTaskDao* attachmentUploadTaskDao() const override
    {
        return m_attachmentUploadTaskDao.get();
    }
    AttachmentDownloadTaskDao* attachmentDownloadTaskDao() const override
    {
        return m_attachmentDownloadTaskDao.get();
    }
    LocalDataItemDao* localDataItemDao() const override { return m_localDataItemDao.get(); }
    ServerPropertyDao* serverPropertyDao() const override { return m_serverPropertyDao.get(); }
    UserSessionSnapshotDao* userSessionSnapshotDao() const override { return m_userSessionSnapshotDao.get(); }

    // The path as it was given to the constructor, not made absolute.
    const QString& databaseFilePathName() const override { return m_databaseFilePathName; }
    CommitQueue* commitQueue() const override;
    // Like the two functions below, this acts on what all DAOs share, not on the work of a single
    // one.
    void commit() override;
    void writeAllOrNothing(const std::function<void()>& write) override;
    // A nested call just runs its function; the lock is released at the end of the outermost.
    void readUnderOneLock(const std::function<void()>& read) override;

private:
    QString m_databaseFilePathName;
    // Has to stay above the DAOs. Members are destroyed in reverse order, so the DAOs, which were
    // created with a pointer to this, go first.
    std::unique_ptr<storage_impl::DaoImplNeeds> m_needs;

    // Created when the schema is in place, so a DAO finds its table from the start. Each is set
    // once, in the constructor, and the pointers handed out stay the same until the end.
    std::unique_ptr<UserDao> m_userDao;
    std::unique_ptr<UserPictureDao> m_userPictureDao;
    std::unique_ptr<RoomDao> m_roomDao;
    std::unique_ptr<RoomPictureDao> m_roomPictureDao;
    std::unique_ptr<UserToRoomRelationDao> m_userToRoomRelationDao;
    std::unique_ptr<TextMessageDao> m_textMessageDao;
    std::unique_ptr<AttachmentDao> m_attachmentDao;
    std::unique_ptr<AttachmentUploadTaskDao> m_attachmentUploadTaskDao;
    std::unique_ptr<AttachmentDownloadTaskDao> m_attachmentDownloadTaskDao;
    std::unique_ptr<LocalDataItemDao> m_localDataItemDao;
    std::unique_ptr<ServerPropertyDao> m_serverPropertyDao;
    std::unique_ptr<UserSessionSnapshotDao> m_userSessionSnapshotDao;
};
