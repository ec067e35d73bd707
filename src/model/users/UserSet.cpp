#include "model/users/UserSet.h"

UserSet UserSet::usersByAdminRole(bool isAdmin) const
{
    return select([&](const User& user) { return user.m_isAdmin == isAdmin; });
}

QString UserSet::toString() const
{
    QStringList texts;
    for (const User& user : *this)
        texts.append(QString::number(user.m_userId));
    return "QString UserSet[" + texts.join(", ") + ']';
}
