// The one way in which stored things are read and changed: a sub-engine for each kind of them, and one signal
// that announces every change. Include the header of each sub-engine that you use.
//
//     Room room = engine->roomEngine()->findRoomByRoomId(roomId);
//     room.m_roomName = "Lobby";
//     engine->roomEngine()->updateRoom(room);     // every listener has had its RoomUpdatedEngineEvent
//
// An operation checks, writes and announces, in that order. It does not ask who may: see permissions/. A
// failed check is one critical log line and gives false, a null entity or an empty set; nothing has been
// written or announced then. The result is [[nodiscard]] wherever a caller who has just found the entity can
// be refused all the same. A DataLayerException passes through. All of it belongs to one thread.
#pragma once

#include "engine/EngineEvent.h"

#include <QObject>

#include <functional>
#include <memory>

class AttachmentDownloadTaskEngine;
class AttachmentEngine;
class AttachmentUploadTaskEngine;
class CommitQueue;
class DeletionKeeper;
class LocalDataItemEngine;
class LongWorkScheduler;
class RoomEngine;
class RoomPictureEngine;
class RoomsDisplayNamesWatcher;
class ServerPropertyEngine;
class Storage;
class TextMessageEngine;
class UserEngine;
class UserPictureEngine;
class UserSessionSnapshotEngine;
class UsersToRoomsCharts;
class UserToRoomRelationEngine;

struct EngineDelays
{
    int userDeletionMs = 1000; // from the status DeletionInProgress to the deletion
    int danglingTaskCheckMs = 3'600'000;
    int deletionRetryMs = 5000; // after a failure of the database
};

class Engine : public QObject
{
    Q_OBJECT

public:
    explicit Engine(std::unique_ptr<Storage> storage, const EngineDelays& delays = {},
                    QObject* parent = nullptr);
    ~Engine() override;

    UserEngine* userEngine() const;
    UserPictureEngine* userPictureEngine() const;
    RoomEngine* roomEngine() const;
    RoomPictureEngine* roomPictureEngine() const;
    UserToRoomRelationEngine* userToRoomRelationEngine() const;
    TextMessageEngine* textMessageEngine() const;
    AttachmentEngine* attachmentEngine() const;
    AttachmentUploadTaskEngine* attachmentUploadTaskEngine() const;
    AttachmentDownloadTaskEngine* attachmentDownloadTaskEngine() const;
    LocalDataItemEngine* localDataItemEngine() const;
    ServerPropertyEngine* serverPropertyEngine() const;
    UserSessionSnapshotEngine* userSessionSnapshotEngine() const;

    DeletionKeeper* deletionKeeper() const;
    UsersToRoomsCharts* usersToRoomsCharts() const;
    RoomsDisplayNamesWatcher* roomsDisplayNamesWatcher() const;

    QString databaseFilePathName() const;

    // An event is announced before its commit. What a listener makes of it for the world outside waits here.
    CommitQueue* commitQueue() const;

    // Whatever takes more than some milliseconds goes through this: see LongWork.h.
    LongWorkScheduler* longWork() const;

    // For work that may ask the database more than once: see Storage.
    void readUnderOneLock(const std::function<void()>& read) const;

    bool isServerSide() const { return true; }
    bool isClientSide() const { return false; }

    // Forgets all that the storage and the engine hold in memory. Due after a DataLayerException: the
    // database may have rolled back what they remember.
    void clearStorageCache() const;

signals:
    // A listener runs inside the operation, and may call the engine. The event is gone after the call.
    void engineEvent(const EngineEvent& event);

private:
    struct Members;

    std::unique_ptr<Storage> m_storage;
    std::unique_ptr<Members> m_members;
};
