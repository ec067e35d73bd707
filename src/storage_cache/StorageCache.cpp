#include "storage_cache/StorageCache.h"

#include "common/CommitQueue.h"
#include "common/DataLayerException.h"
#include "storage/LocalDataItemDao.h"
#include "storage_cache/impl/Snapshot.h"
#include "storage_cache/impl/attachments/AttachmentCache.h"
#include "storage_cache/impl/messages/TextMessageCache.h"
#include "storage_cache/impl/tables/RoomCache.h"
#include "storage_cache/impl/tables/ServerPropertyCache.h"
#include "storage_cache/impl/tables/TransferTaskCaches.h"
#include "storage_cache/impl/tables/UserCache.h"
#include "storage_cache/impl/tables/UserToRoomRelationCache.h"

#include <QDebug>

using namespace storage_cache_impl;

struct StorageCache::Caches
{
    explicit Caches(const Storage& storage)
        : m_users(storage.userDao()),
          m_rooms(storage.roomDao()),
          m_memberships(
              storage.userToRoomRelationDao(),
              [this](qint64 userId, qint64 roomId) { m_messages.onUserJoinedOrLeft(userId, roomId); }),
          m_messages(storage.textMessageDao(), &m_users, &m_rooms, &m_memberships),
          m_attachments(storage.attachmentDao(), &m_rooms),
          m_uploadTasks(storage.attachmentUploadTaskDao()),
          m_downloadTasks(storage.attachmentDownloadTaskDao()),
          m_serverProperties(storage.serverPropertyDao())
    {
    }

    UserCache m_users;
    RoomCache m_rooms;
    UserToRoomRelationCache m_memberships;
    TextMessageCache m_messages;
    AttachmentCache m_attachments;
    AttachmentUploadTaskCache m_uploadTasks;
    AttachmentDownloadTaskCache m_downloadTasks;
    ServerPropertyCache m_serverProperties;
};

StorageCache::StorageCache(std::unique_ptr<Storage> storage, QObject* parent)
    : Storage(parent),
      m_storage(std::move(storage)),
      m_caches(std::make_unique<Caches>(*m_storage))
{
    connect(commitQueue(), &CommitQueue::writesLost, this, &StorageCache::clearCache);
    loadSnapshot();
}

StorageCache::~StorageCache()
{
    // The exception that is on its way may have taken writes with it, and nobody has caught it yet to say so.
    if (std::uncaught_exceptions() > 0)
        clearCache();
    try {
        saveCache();
    } catch (const DataLayerException& exception) {
        qCritical().noquote() << exception.toString();
    }
}

// clang-format off
UserDao* StorageCache::userDao() const { return &m_caches->m_users; }
RoomDao* StorageCache::roomDao() const { return &m_caches->m_rooms; }
UserToRoomRelationDao* StorageCache::userToRoomRelationDao() const { return &m_caches->m_memberships; }
TextMessageDao* StorageCache::textMessageDao() const { return &m_caches->m_messages; }
AttachmentDao* StorageCache::attachmentDao() const { return &m_caches->m_attachments; }
AttachmentUploadTaskDao* StorageCache::attachmentUploadTaskDao() const { return &m_caches->m_uploadTasks; }
AttachmentDownloadTaskDao* StorageCache::attachmentDownloadTaskDao() const { return &m_caches->m_downloadTasks; }
ServerPropertyDao* StorageCache::serverPropertyDao() const { return &m_caches->m_serverProperties; }
// clang-format on

void StorageCache::writeAllOrNothing(const std::function<void()>& write)
{
    try {
        m_storage->writeAllOrNothing(write);
    } catch (...) {
        clearCache();
        throw;
    }
}

void StorageCache::clearCache()
{
    m_caches->m_users.clear();
    m_caches->m_rooms.clear();
    m_caches->m_memberships.clear();
    m_caches->m_messages.clear();
    m_caches->m_attachments.clear();
    m_caches->m_uploadTasks.clear();
    m_caches->m_downloadTasks.clear();
    m_caches->m_serverProperties.clear();
}

void StorageCache::saveCache()
{
    const LocalDataItemDataType type = LocalDataItemDataType::StorageCache;
    LocalDataItemDao* items = localDataItemDao();
    items->deleteLocalDataItemsByDataType(type);
    items->insertOrReplaceLocalDataItem(LocalDataItem::of(
        items->nextLocalDataItemId(), type, Snapshot::seal(m_caches->m_messages.toByteArray())));
}

void StorageCache::loadSnapshot()
{
    constexpr int NoLimit = -1;
    const LocalDataItemDataType type = LocalDataItemDataType::StorageCache;
    const QList<LocalDataItem> snapshots = localDataItemDao()->selectLocalDataItemsByDataType(type, NoLimit);
    if (snapshots.isEmpty())
        return;
    try {
        localDataItemDao()->deleteLocalDataItemsByDataType(type);
        commit();
    } catch (const DataLayerException& exception) {
        // The disk may be full, which is no reason not to start. Until the next write the snapshot holds, and
        // that takes it along.
        qCritical().noquote() << exception.toString();
    }

    const std::optional<QByteArray> content = Snapshot::unseal(snapshots.last().m_data);
    if (!content || !m_caches->m_messages.fromByteArray(*content)) {
        clearCache();
        qCritical() << "Can't deserialize StorageCacheImpl, app start may slow down";
    }
}

QString StorageCache::toString() const
{
    const QStringList texts = {
        m_caches->m_users.toString(),
        "UserPictureCache[0]",
        m_caches->m_rooms.toString(),
        "RoomPictureCache[0]",
        m_caches->m_memberships.toString(),
        m_caches->m_messages.toString(),
        m_caches->m_attachments.toString(),
        m_caches->m_uploadTasks.toString(),
        m_caches->m_downloadTasks.toString(),
        "LocalDataItemCache[Empty]",
        m_caches->m_serverProperties.toString(),
    };
    return "StorageCacheImpl[" + texts.join(", ") + ']';
}
