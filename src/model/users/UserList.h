// Users on their way to a client, in the order given: here they lose what the client must not see.
#pragma once

#include "model/users/User.h"

class UserList
{
public:
    explicit UserList(QList<User> users) : m_users(std::move(users)) {}

    void clearPasswordHashesForAllUsers();
    void clearPersonalDetailsForAllUsers(const FlatSet<qint64>& exceptUserIds);

    // By UTF-16 code units: capitals come first.
    void sortByUserDisplayName();

    QList<qint64> userIds() const;
    const QList<User>& toList() const { return m_users; }

private:
    QList<User> m_users;
};
