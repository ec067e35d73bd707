// Makes the DAOs over SQLite. Each is a class of its own source file, and known to others by its interface.
#pragma once

#include "storage/Storage.h"

#include <memory>

namespace storage_impl {

struct DaoImplNeeds;

std::unique_ptr<UserDao> createUserDao(DaoImplNeeds* needs);
std::unique_ptr<UserPictureDao> createUserPictureDao(DaoImplNeeds* needs);
std::unique_ptr<RoomDao> createRoomDao(DaoImplNeeds* needs);
std::unique_ptr<RoomPictureDao> createRoomPictureDao(DaoImplNeeds* needs);
std::unique_ptr<UserToRoomRelationDao> createUserToRoomRelationDao(DaoImplNeeds* needs);
std::unique_ptr<TextMessageDao> createTextMessageDao(DaoImplNeeds* needs);
std::unique_ptr<AttachmentDao> createAttachmentDao(DaoImplNeeds* needs);
std::unique_ptr<AttachmentUploadTaskDao> createAttachmentUploadTaskDao(DaoImplNeeds* needs);
std::unique_ptr<AttachmentDownloadTaskDao> createAttachmentDownloadTaskDao(DaoImplNeeds* needs);
std::unique_ptr<LocalDataItemDao> createLocalDataItemDao(DaoImplNeeds* needs);
std::unique_ptr<ServerPropertyDao> createServerPropertyDao(DaoImplNeeds* needs);
std::unique_ptr<UserSessionSnapshotDao> createUserSessionSnapshotDao(DaoImplNeeds* needs);

} // namespace storage_impl
