// The Storage that the engine works with: it stands in front of the database, answers from memory what it
// holds, and passes every write on before it changes its own copy.
//
//     StorageCache storage(std::make_unique<StorageImpl>(path));
//
// Held whole from their first use: users, rooms, memberships, transfer tasks. Held while they are in use:
// messages and attachments. Held for each room or user that has been asked about, and kept in step with every
// write: synchronisation maps and checksums, unread messages, authors, discussion charts. The costliest of
// these outlive a restart in a snapshot, which the database deletes as soon as anything else in it changes.
//
// Nobody may write to the wrapped storage past this one.
#pragma once

#include "storage/Storage.h"

#include <memory>

class StorageCache final : public Storage
{
public:
    // Reads the snapshot and deletes it. Throws DataLayerException.
    explicit StorageCache(std::unique_ptr<Storage> storage, QObject* parent = nullptr);

    // Writes the snapshot. A failure is logged.
    ~StorageCache() override;

    UserDao* userDao() const override;
    RoomDao* roomDao() const override;
    UserToRoomRelationDao* userToRoomRelationDao() const override;
    TextMessageDao* textMessageDao() const override;
    AttachmentDao* attachmentDao() const override;
    AttachmentUploadTaskDao* attachmentUploadTaskDao() const override;
    AttachmentDownloadTaskDao* attachmentDownloadTaskDao() const override;
    ServerPropertyDao* serverPropertyDao() const override;

    // Nothing of these is held.
    UserPictureDao* userPictureDao() const override { return m_storage->userPictureDao(); }
    RoomPictureDao* roomPictureDao() const override { return m_storage->roomPictureDao(); }
    LocalDataItemDao* localDataItemDao() const override { return m_storage->localDataItemDao(); }
    UserSessionSnapshotDao* userSessionSnapshotDao() const override
    {
        return m_storage->userSessionSnapshotDao();
    }

    const QString& databaseFilePathName() const override { return m_storage->databaseFilePathName(); }

    // Whenever writes are lost, the cache forgets everything.
    CommitQueue* commitQueue() const override { return m_storage->commitQueue(); }
    void commit() override { m_storage->commit(); }
    void writeAllOrNothing(const std::function<void()>& write) override;
    void readUnderOneLock(const std::function<void()>& read) override { m_storage->readUnderOneLock(read); }

    void clearCache() override;
    void saveCache() override;

    // How much each cache holds.
    QString toString() const;

private:
    struct Caches;

    void loadSnapshot();

    const std::unique_ptr<Storage> m_storage;
    const std::unique_ptr<Caches> m_caches;
};
