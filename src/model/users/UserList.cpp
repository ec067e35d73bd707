/*
 * Strips and orders the list's own users in place. The loops that clear data detach m_users from
 * any list it shares its storage with, so other holders keep their values.
 */
#include "model/users/UserList.h"

void UserList::clearPasswordHashesForAllUsers()
{
    for (User& user : m_users)
        user.m_passwordHash.clear();
}

void UserList::clearPersonalDetailsForAllUsers(const FlatSet<qint64>& exceptUserIds)
{
    for (User& user : m_users) {
        // A null user has no profile to hide and stays as it is. Users in the exception set keep
        // their full profile.
        if (!user.isNull() && !exceptUserIds.contains(user.m_userId))
            user.m_properties = user.m_properties.withoutPersonalDetails();
    }
}

void UserList::sortByUserDisplayName()
{
    // Each name is built once, not in every comparison.
    std::vector<std::pair<QString, qsizetype>> namesAndIndexes;
    for (qsizetype index = 0; index < m_users.size(); ++index)
        namesAndIndexes.emplace_back(m_users.at(index).displayName(), index);
    // The index is the second part of each pair, so users with equal names keep their earlier
    // order.
    std::sort(namesAndIndexes.begin(), namesAndIndexes.end());

    QList<User> sorted;
    sorted.reserve(m_users.size());
    // The indexes refer to the old order, so m_users is replaced only after the last of them has
    // been used.
    for (const auto& [name, index] : namesAndIndexes)
        sorted.append(m_users.at(index));
    m_users = std::move(sorted);
}

QList<qint64> UserList::userIds() const
{
    QList<qint64> ids;
    ids.reserve(m_users.size());
    for (const User& user : m_users)
        ids.append(user.m_userId);
    return ids;
}
