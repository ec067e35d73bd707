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

    // -1 without a picture.
    virtual qint64 userPictureLastModifiedUtcMillisByUserId(qint64 userId) = 0;
    virtual qint64 userPictureCount() = 0;
};
