#include "engine/users/UserSessionSnapshotEngine.h"

#include "storage/Storage.h"
#include "storage/UserDao.h"
#include "storage/UserSessionSnapshotDao.h"

#include <QHash>

QList<UserSessionSnapshot> UserSessionSnapshotEngine::takeAllUserSessionSnapshots()
{
    const QList<UserSessionSnapshot> snapshots =
        m_storage->userSessionSnapshotDao()->allUserSessionSnapshots();
    m_storage->userSessionSnapshotDao()->deleteAllUserSessionSnapshots();
    return snapshots;
}

void UserSessionSnapshotEngine::syncUserSessionSnapshots(const QList<UserSessionSnapshot>& snapshots)
{
    // Compared with the rows, not with a memory of them, so that a write that was lost is made up for.
    QHash<QByteArray, UserSessionSnapshot> storedById;
    for (const UserSessionSnapshot& stored : m_storage->userSessionSnapshotDao()->allUserSessionSnapshots())
        storedById.insert(stored.m_userSessionId, stored);

    for (const UserSessionSnapshot& snapshot : snapshots) {
        if (storedById.take(snapshot.m_userSessionId) != snapshot)
            setUserSessionSnapshot(snapshot);
    }
    for (const UserSessionSnapshot& unwanted : std::as_const(storedById))
        deleteUserSessionSnapshotByUserSessionId(unwanted.m_userSessionId);
}

void UserSessionSnapshotEngine::setUserSessionSnapshot(const UserSessionSnapshot& snapshot)
{
    deleteUserSessionSnapshotByUserSessionId(snapshot.m_userSessionId);
    if (!m_storage->userDao()->findUserByUserId(snapshot.m_userId).isNull())
        m_storage->userSessionSnapshotDao()->insertUserSessionSnapshot(snapshot);
}

void UserSessionSnapshotEngine::deleteUserSessionSnapshotByUserSessionId(const QByteArray& userSessionId)
{
    m_storage->userSessionSnapshotDao()->deleteUserSessionSnapshotByUserSessionId(userSessionId);
}

void UserSessionSnapshotEngine::deleteUserSessionSnapshotsByUserId(qint64 userId)
{
    for (const UserSessionSnapshot& stored : m_storage->userSessionSnapshotDao()->allUserSessionSnapshots()) {
        if (stored.m_userId == userId)
            deleteUserSessionSnapshotByUserSessionId(stored.m_userSessionId);
    }
}
