// Everything that the server keeps, as one DAO for each table. StorageImpl is the database file; the cache is
// a second Storage in front of it. Include the header of each DAO that you use.
//
//     const qint64 roomId = storage->roomDao()->nextRoomId();
//     storage->roomDao()->insertOrReplaceRoom(room);      // on disk when the event loop runs again
//
// For all DAOs: a key that is not stored is no failure; a find gives the null entity, and an update or a
// delete does nothing. Both ends of an id range belong to it. Whatever the database refuses or cannot do
// throws DataLayerException. Earlier writes may be lost then, so whoever catches it calls clearCache().
// All of it belongs to one thread.
#pragma once

#include <QObject>

#include <functional>

class AttachmentDao;
class AttachmentDownloadTaskDao;
class AttachmentUploadTaskDao;
class CommitQueue;
class LocalDataItemDao;
class RoomDao;
class RoomPictureDao;
class ServerPropertyDao;
class TextMessageDao;
class UserDao;
class UserPictureDao;
class UserSessionSnapshotDao;
class UserToRoomRelationDao;

class Storage : public QObject
{
public:
    using QObject::QObject;

    virtual UserDao* userDao() const = 0;
    virtual UserPictureDao* userPictureDao() const = 0;
    virtual RoomDao* roomDao() const = 0;
    virtual RoomPictureDao* roomPictureDao() const = 0;
    virtual UserToRoomRelationDao* userToRoomRelationDao() const = 0;
    virtual TextMessageDao* textMessageDao() const = 0;
    virtual AttachmentDao* attachmentDao() const = 0;
    virtual AttachmentUploadTaskDao* attachmentUploadTaskDao() const = 0;
    virtual AttachmentDownloadTaskDao* attachmentDownloadTaskDao() const = 0;
    virtual LocalDataItemDao* localDataItemDao() const = 0;
    virtual ServerPropertyDao* serverPropertyDao() const = 0;
    virtual UserSessionSnapshotDao* userSessionSnapshotDao() const = 0;

    virtual const QString& databaseFilePathName() const = 0;

    // Holds back what must not leave the process before the writes so far are on the disk.
    virtual CommitQueue* commitQueue() const = 0;

    // Puts the writes so far on the disk now, for a caller that cannot count on the event loop to run.
    virtual void commit() = 0;

    // If the function throws, all that it has written is undone. Calls may nest; none may commit.
    virtual void writeAllOrNothing(const std::function<void()>& write) = 0;

    // Spares the queries in the function most of their time: locking the file. Calls may nest.
    virtual void readUnderOneLock(const std::function<void()>& read) = 0;

    virtual void clearCache() {}
    virtual void saveCache() {}
};
