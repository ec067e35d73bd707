/*
 * Builds the sub-engines over one storage, hands them out, and makes them forget what they keep
 * when the database has lost writes. All of them share one context, which points to the engine,
 * the storage, the change counter and the scheduler for long work. The storage has to outlive
 * them, and the order of declaration sees to that. Lost writes arrive as a signal of the commit
 * queue and lead to clearStorageCache, which callers can also use directly.
 */
#include "engine/Engine.h"

#include "common/CommitQueue.h"
#include "engine/ChangeCounter.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/attachments/AttachmentTaskEngines.h"
#include "engine/deletion/DeletionKeeper.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/RoomPictureEngine.h"
#include "engine/rooms/RoomsDisplayNamesWatcher.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/rooms/UsersToRoomsCharts.h"
#include "engine/settings/LocalDataItemEngine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/UserEngine.h"
#include "engine/users/UserPictureEngine.h"
#include "engine/users/UserSessionSnapshotEngine.h"
#include "storage/Storage.h"
#include "tasks/LongWorkScheduler.h"

struct Engine::Members
{
    // Members are initialised in the order of their declaration, not of this list. The context
    // therefore takes the address of longWork before that is constructed, which is fine as long as
    // nobody uses it yet. By default a dangling download task is looked for every 3,600,000 ms,
    // which is one hour.
    Members(Engine* engine, Storage* storage, const EngineDelays& delays)
        : context{engine, storage, &changes, &longWork},
          longWork(storage->commitQueue(), [storage](const auto& read) { storage->readUnderOneLock(read); }),
          relations(context, delays.deletionRetryMs),
          downloadTasks(context, delays.danglingTaskCheckMs),
          deletions(context, {delays.userDeletionMs, delays.deletionRetryMs})
    {
    }

    ChangeCounter changes;
    // Has to stay above the sub-engines, which receive it in their constructors.
    const EngineContext context;
    LongWorkScheduler longWork;

    UserEngine users{context};
    UserPictureEngine userPictures{context};
    RoomEngine rooms{context};
    RoomPictureEngine roomPictures{context};
    UserToRoomRelationEngine relations;
    TextMessageEngine textMessages{context};
    AttachmentEngine attachments{context};
    AttachmentUploadTaskEngine uploadTasks{context};
    AttachmentDownloadTaskEngine downloadTasks;
    LocalDataItemEngine localDataItems{context};
    ServerPropertyEngine serverProperties{context};
    UserSessionSnapshotEngine sessionSnapshots{context};

    // Declared after the engines for the stored things, so it is constructed after them and
    // destroyed before them.
    DeletionKeeper deletions;
    UsersToRoomsCharts charts{context};
    RoomsDisplayNamesWatcher roomNames{context};
};

// The storage is moved into its member first, so the sub-engines must be given m_storage.get();
// the parameter is empty by then. On destruction the order is reversed, and the sub-engines go
// while the storage still exists.
Engine::Engine(std::unique_ptr<Storage> storage, const EngineDelays& delays, QObject* parent)
    : QObject(parent),
      m_storage(std::move(storage)),
      m_members(std::make_unique<Members>(this, m_storage.get(), delays))
{
    connect(commitQueue(), &CommitQueue::writesLost, this, &Engine::clearStorageCache);
}

Engine::~Engine()
{
    // QObject would cut the connection only in its own destructor, when m_members and m_storage
    // are already gone. A signal sent while they are being destroyed would otherwise reach
    // clearStorageCache.
    commitQueue()->disconnect(this);
}

// clang-format off
UserEngine*                   Engine::userEngine() const                   { return &m_members->users; }
// These pointers stay the property of the engine and are valid as long as it lives.
UserPictureEngine*            Engine::userPictureEngine() const            { return &m_members->userPictures; }
RoomEngine*                   Engine::roomEngine() const                   { return &m_members->rooms; }
RoomPictureEngine*            Engine::roomPictureEngine() const            { return &m_members->roomPictures; }
UserToRoomRelationEngine*     Engine::userToRoomRelationEngine() const     { return &m_members->relations; }
TextMessageEngine*            Engine::textMessageEngine() const            { return &m_members->textMessages; }
AttachmentEngine*             Engine::attachmentEngine() const             { return &m_members->attachments; }
AttachmentUploadTaskEngine*   Engine::attachmentUploadTaskEngine() const   { return &m_members->uploadTasks; }
AttachmentDownloadTaskEngine* Engine::attachmentDownloadTaskEngine() const { return &m_members->downloadTasks; }
LocalDataItemEngine*          Engine::localDataItemEngine() const          { return &m_members->localDataItems; }
ServerPropertyEngine*         Engine::serverPropertyEngine() const         { return &m_members->serverProperties; }
UserSessionSnapshotEngine*    Engine::userSessionSnapshotEngine() const    { return &m_members->sessionSnapshots; }
DeletionKeeper*               Engine::deletionKeeper() const               { return &m_members->deletions; }
UsersToRoomsCharts*           Engine::usersToRoomsCharts() const           { return &m_members->charts; }
RoomsDisplayNamesWatcher*     Engine::roomsDisplayNamesWatcher() const     { return &m_members->roomNames; }
// clang-format on

QString Engine::databaseFilePathName() const
{
    return m_storage->databaseFilePathName();
}

CommitQueue* Engine::commitQueue() const
{
    return m_storage->commitQueue();
}

LongWorkScheduler* Engine::longWork() const
{
    return &m_members->longWork;
}

void Engine::readUnderOneLock(const std::function<void()>& read) const
{
    m_storage->readUnderOneLock(read);
}

// Const, though it empties caches, because the state lies behind pointers; so catchDatabaseFailure
// can call it with a const engine.
void Engine::clearStorageCache() const
{
    // The counter as well, or a checksum that another thread is still calculating would be kept as current.
    m_members->changes.everythingChanged();
    // A sub-engine that keeps answers of its own needs a line here, or it would go on giving out
    // what the database has rolled back.
    m_members->charts.forgetKeptAnswers();
    m_members->users.forgetKeptAnswers();
    m_members->userPictures.forgetKeptAnswers();
    m_members->roomPictures.forgetKeptAnswers();
    m_members->serverProperties.forgetKeptAnswers();
    m_members->roomNames.forgetKeptAnswers();
    m_storage->clearCache();
}
