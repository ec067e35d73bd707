/*
 * Selects users by their admin flag, and writes a set for the log as ids, without names or
 * profiles.
 */
#include "model/users/UserSet.h"

UserSet UserSet::usersByAdminRole(bool isAdmin) const
{
    return select([&](const User& user) { return user.m_isAdmin == isAdmin; });
}

QString UserSet::toString() const
{
    const auto textOf = [](const User& user) { return QString::number(user.m_userId); };
    return "QString UserSet[" + logTextOfEach(begin(), end(), textOf) + ']';
}
