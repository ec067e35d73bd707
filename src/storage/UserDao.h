// The user accounts.
#pragma once

#include "model/users/User.h"
#include "model/users/UserSet.h"

class UserDao
{
public:
    virtual ~UserDao() = default;

    virtual qint64 nextUserId() = 0;

    // Throws for a name that another user has.
    virtual void insertOrReplaceUser(const User& user) = 0;

    // His saved sessions go with him. Throws while a picture, a membership or a message refers to him.
    virtual void deleteUserByUserId(qint64 userId) = 0;

    virtual User findUserByUserId(qint64 userId) = 0;
    virtual User findUserByUserName(const QString& userName) = 0; // case matters
    virtual UserSet selectAllUsers() = 0;
    virtual UserSet selectUsersByAdminRole(bool isAdmin) = 0;
};
