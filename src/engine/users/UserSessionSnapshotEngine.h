// The sessions that outlive a restart. Nothing here is announced, and a session whose user is gone is
// silently not saved.
#pragma once

#include "engine/SubEngine.h"
#include "model/sessions/UserSessionSnapshot.h"

class UserSessionSnapshotEngine : public SubEngine
{
public:
    using SubEngine::SubEngine;

    // Leaves none in the storage.
    QList<UserSessionSnapshot> takeAllUserSessionSnapshots();

    // Replaces all, but writes only what differs. No session id may be in the list twice.
    void syncUserSessionSnapshots(const QList<UserSessionSnapshot>& snapshots);

    void setUserSessionSnapshot(const UserSessionSnapshot& snapshot);
    void deleteUserSessionSnapshotByUserSessionId(const QByteArray& userSessionId);
    void deleteUserSessionSnapshotsByUserId(qint64 userId);
};
