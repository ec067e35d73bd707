/*
 * Opens the database and puts the storage together: the folder, the connection, its settings, the
 * schema and then the DAOs, in this order because each step builds on those before it. All DAOs
 * get the same DaoImplNeeds, which holds the connection, the transaction and the read lock.
 * Commits, grouped writes and grouped reads are passed on to it.
 */
#include "storage/sqlite/StorageImpl.h"

#include "storage/AttachmentDao.h"
#include "storage/AttachmentDownloadTaskDao.h"
#include "storage/AttachmentUploadTaskDao.h"
#include "storage/LocalDataItemDao.h"
#include "storage/RoomDao.h"
#include "storage/RoomPictureDao.h"
#include "storage/ServerPropertyDao.h"
#include "storage/TextMessageDao.h"
#include "storage/UserDao.h"
#include "storage/UserPictureDao.h"
#include "storage/UserSessionSnapshotDao.h"
#include "storage/UserToRoomRelationDao.h"
#include "storage/sqlite/SQLiteResultCode.h"
#include "storage/sqlite/Schema.h"
#include "storage/sqlite/dao/DaoImplNeeds.h"
#include "storage/sqlite/dao/Daos.h"

#include <QDir>

using namespace storage_impl;

namespace {

void createPrivateFolderIfMissing(const QDir& folder)
{
    if (folder.exists())
        return;
    if (!folder.mkpath("."))
        throwDataLayerException("Cannot create folder: " + folder.path());
    // Only the last folder of a new path is closed to others; parents that mkpath creates along
    // with it keep the usual rights. A folder that existed before is not touched at all.
    QFile::setPermissions(folder.path(), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

} // namespace

StorageImpl::StorageImpl(const QString& databaseFilePathName, QObject* parent)
    : Storage(parent),
      m_databaseFilePathName(databaseFilePathName)
{
    // SQLite takes an empty path for a temporary database, which is gone once it is closed.
    if (databaseFilePathName.isEmpty())
        throwDataLayerException("The databaseFilePathName is empty.");
    createPrivateFolderIfMissing(QFileInfo(databaseFilePathName).absoluteDir());

    m_needs = std::make_unique<DaoImplNeeds>(databaseFilePathName);
    // SQLite opens it all the same, and then every single write would fail.
    if (m_needs->m_database.isReadOnly())
        throwDataLayerException("The database file is not writable: " + databaseFilePathName);
    // The pages of the longest message have to fit, or all are written and read several times.
    m_needs->m_database.exec("PRAGMA foreign_keys = ON; PRAGMA cache_size = -32768");
    // Both settings above belong to the connection, not to the file, so they are made at every
    // start. SQLite ignores foreign_keys inside a transaction, so it has to precede the one begun
    // here. A negative cache_size counts KiB: 32768 of them are 32 MiB.
    Schema::createIfMissing(&m_needs->m_database);

    m_userDao = createUserDao(m_needs.get());
    m_userPictureDao = createUserPictureDao(m_needs.get());
    m_roomDao = createRoomDao(m_needs.get());
    m_roomPictureDao = createRoomPictureDao(m_needs.get());
    m_userToRoomRelationDao = createUserToRoomRelationDao(m_needs.get());
    m_textMessageDao = createTextMessageDao(m_needs.get());
    m_attachmentDao = createAttachmentDao(m_needs.get());
    m_attachmentUploadTaskDao = createAttachmentUploadTaskDao(m_needs.get());
    m_attachmentDownloadTaskDao = createAttachmentDownloadTaskDao(m_needs.get());
    m_localDataItemDao = createLocalDataItemDao(m_needs.get());
    m_serverPropertyDao = createServerPropertyDao(m_needs.get());
    m_userSessionSnapshotDao = createUserSessionSnapshotDao(m_needs.get());
}

// DaoImplNeeds is complete here, as unique_ptr needs to delete it.
StorageImpl::~StorageImpl() = default;

CommitQueue* StorageImpl::commitQueue() const
{
    return m_needs->m_transaction.commitQueue();
}

void StorageImpl::commit()
{
    m_needs->m_transaction.commitTransaction();
}

void StorageImpl::writeAllOrNothing(const std::function<void()>& write)
{
    m_needs->m_transaction.writeAllOrNothing(write);
}

void StorageImpl::readUnderOneLock(const std::function<void()>& read)
{
    m_needs->m_readLock.readUnderOneLock(read);
}
