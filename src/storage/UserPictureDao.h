// The pictures of users, at most one each.
#pragma once

#include "model/users/UserPicture.h"

class UserPictureDao
{
public:
    virtual ~UserPictureDao() = default;

    virtual void insertOrReplaceUserPicture(const UserPicture& picture) = 0;
    virtual void deleteUserPictureByUserId(qint64 userId) = 0;
    virtual UserPicture findUserPictureByUserId(qint64 userId) = 0;

    // Tells a client whether its copies are current: it covers who has a picture and when that changed.
    virtual QByteArray usersPicturesChecksumByUsersIds(const FlatSet<qint64>& userIds) = 0;

    // -1 without a picture.
    virtual qint64 userPictureLastModifiedUtcMillisByUserId(qint64 userId) = 0;
    virtual qint64 userPictureCount() = 0;
};
