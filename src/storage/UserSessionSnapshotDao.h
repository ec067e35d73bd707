// The sessions that outlive a restart of the server.
#pragma once

#include "model/sessions/UserSessionSnapshot.h"

class UserSessionSnapshotDao
{
public:
    virtual ~UserSessionSnapshotDao() = default;

    // A row without a readable session id is logged and left out: an empty id is that of every connection
    // that has not logged in.
    virtual QList<UserSessionSnapshot> allUserSessionSnapshots() const = 0;

    // Throws for a session id that is stored already.
    virtual void insertUserSessionSnapshot(const UserSessionSnapshot& snapshot) = 0;
    virtual void deleteUserSessionSnapshotByUserSessionId(const QByteArray& userSessionId) = 0;
    virtual void deleteAllUserSessionSnapshots() = 0;
};
