#include "storage_cache/impl/tables/UserMap.h"

namespace storage_cache_impl {

UserMap::UserMap(const UserSet& users) : m_users(users)
{
    m_userIdByName.reserve(users.size());
    for (const User& user : users)
        addToIndexes(user);
}

void UserMap::insertUser(const User& user)
{
    removeFromIndexes(user.m_userId);
    m_users.insert(user);
    addToIndexes(user);
}

void UserMap::removeUser(qint64 userId)
{
    removeFromIndexes(userId);
    m_users.remove(userId);
}

User UserMap::findUserByUserName(const QString& userName) const
{
    const auto userId = m_userIdByName.find(userName);
    return userId == m_userIdByName.end() ? User() : m_users.find(*userId);
}

UserSet UserMap::usersByAdminRole(bool isAdmin) const
{
    return isAdmin ? m_users.usersByUserIds(m_adminIds) : m_users.usersByAdminRole(false);
}

void UserMap::addToIndexes(const User& user)
{
    m_userIdByName.insert(user.m_userName, user.m_userId);
    if (user.m_isAdmin)
        m_adminIds.insert(user.m_userId);
}

void UserMap::removeFromIndexes(qint64 userId)
{
    if (const User* user = m_users.lookUp(userId))
        m_userIdByName.remove(user->m_userName);
    m_adminIds.remove(userId);
}

} // namespace storage_cache_impl
