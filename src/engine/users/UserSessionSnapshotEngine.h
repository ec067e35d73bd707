// The sessions that outlive a restart. Nothing here is announced, and a session whose user is gone is
// silently not saved. No list may have a session id twice. A call that fails has deleted nothing that it was
// to replace.
#pragma once

#include "engine/SubEngine.h"
#include "model/sessions/UserSessionSnapshot.h"

class UserSessionSnapshotEngine : public SubEngine
{
public:
    using SubEngine::SubEngine;

    QList<UserSessionSnapshot> allUserSessionSnapshots() const;

    // Rows that cannot be read go as well.
    void replaceAllUserSessionSnapshots(const QList<UserSessionSnapshot>& snapshots);

    // The same, but it writes only what differs.
    void syncUserSessionSnapshots(const QList<UserSessionSnapshot>& snapshots);

    void setUserSessionSnapshot(const UserSessionSnapshot& snapshot);
    void deleteUserSessionSnapshotByUserSessionId(const QByteArray& userSessionId);
    void deleteUserSessionSnapshotsByUserId(qint64 userId);

private:
    void replace(const UserSessionSnapshot& snapshot);
    void insertIfUserExists(const UserSessionSnapshot& snapshot);
};
