// Users, ascending by id.
#pragma once

#include "model/EntitySet.h"
#include "model/users/User.h"

// Puts names from the world of users on the lookup, removal and selection by id that EntitySet
// provides. It adds no data of its own, so the base alone keeps the order.
class UserSet : public EntitySet<User>
{
public:
    using EntitySet::EntitySet;

    User findByUserId(qint64 userId) const { return find(userId); }
    void removeByUserId(qint64 userId) { remove(userId); }

    FlatSet<qint64> userIds() const { return ids(); }
    UserSet usersByUserIds(const FlatSet<qint64>& userIds) const { return selectByIds(userIds); }
    UserSet usersByAdminRole(bool isAdmin) const;

    // The ids only.
    QString toString() const;
};
