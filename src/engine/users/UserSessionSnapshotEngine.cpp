#include "engine/users/UserSessionSnapshotEngine.h"

#include "storage/Storage.h"
#include "storage/UserDao.h"
#include "storage/UserSessionSnapshotDao.h"

QList<UserSessionSnapshot> UserSessionSnapshotEngine::takeAllUserSessionSnapshots()
{
    const QList<UserSessionSnapshot> snapshots =
        m_storage->userSessionSnapshotDao()->allUserSessionSnapshots();
    m_storage->userSessionSnapshotDao()->deleteAllUserSessionSnapshots();
    return snapshots;
}

void UserSessionSnapshotEngine::syncUserSessionSnapshots(const QList<UserSessionSnapshot>& snapshots)
{
    m_storage->userSessionSnapshotDao()->deleteAllUserSessionSnapshots();
    for (const UserSessionSnapshot& snapshot : snapshots)
        insertIfUserExists(snapshot);
}

void UserSessionSnapshotEngine::setUserSessionSnapshot(const UserSessionSnapshot& snapshot)
{
    deleteUserSessionSnapshotByUserSessionId(snapshot.m_userSessionId);
    insertIfUserExists(snapshot);
}

void UserSessionSnapshotEngine::deleteUserSessionSnapshotByUserSessionId(const QByteArray& userSessionId)
{
    m_storage->userSessionSnapshotDao()->deleteUserSessionSnapshotByUserSessionId(userSessionId);
}

void UserSessionSnapshotEngine::insertIfUserExists(const UserSessionSnapshot& snapshot)
{
    if (!m_storage->userDao()->findUserByUserId(snapshot.m_userId).isNull())
        m_storage->userSessionSnapshotDao()->insertUserSessionSnapshot(snapshot);
}
