// All users, by id, by exact name and by role.
#pragma once

#include "model/users/UserSet.h"

#include <QHash>

namespace storage_cache_impl {

class UserMap
{
public:
    explicit UserMap(const UserSet& users);

    // Replaces the user with the same id. Nobody else has the name: the database has seen to that.
    void insertUser(const User& user);
    void removeUser(qint64 userId);

    User findUserByUserId(qint64 userId) const { return m_users.find(userId); }
    User findUserByUserName(const QString& userName) const;
    UserSet usersByAdminRole(bool isAdmin) const;
    const UserSet& allUsers() const { return m_users; }
    qsizetype size() const { return m_users.size(); }

private:
    void addToIndexes(const User& user);
    void removeFromIndexes(qint64 userId);

    UserSet m_users;
    QHash<QString, qint64> m_userIdByName;
    FlatSet<qint64> m_adminIds;
};

} // namespace storage_cache_impl
