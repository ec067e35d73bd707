// The users, held whole.
#pragma once

#include "storage/UserDao.h"
#include "storage_cache/impl/tables/Lazy.h"
#include "storage_cache/impl/tables/UserMap.h"

namespace storage_cache_impl {

class UserCache final : public UserDao
{
public:
    explicit UserCache(UserDao* dao) : m_dao(dao), m_users([dao] { return UserMap(dao->selectAllUsers()); })
    {
    }

    qint64 nextUserId() override { return m_dao->nextUserId(); }

    void insertOrReplaceUser(const User& user) override
    {
        m_dao->insertOrReplaceUser(user);
        m_users->insertUser(user);
    }

    void deleteUserByUserId(qint64 userId) override
    {
        m_dao->deleteUserByUserId(userId);
        m_users->removeUser(userId);
    }

    User findUserByUserId(qint64 userId) override { return m_users->findUserByUserId(userId); }
    User findUserByUserName(const QString& userName) override
    {
        return m_users->findUserByUserName(userName);
    }
    UserSet selectAllUsers() override { return m_users->allUsers(); }
    UserSet selectUsersByAdminRole(bool isAdmin) override { return m_users->usersByAdminRole(isAdmin); }

    void clear() { m_users.clear(); }
    QString toString() const
    {
        return QString("UserCache[%1]").arg(m_users.peek() ? m_users.peek()->size() : 0);
    }

private:
    UserDao* m_dao;
    Lazy<UserMap> m_users;
};

} // namespace storage_cache_impl
