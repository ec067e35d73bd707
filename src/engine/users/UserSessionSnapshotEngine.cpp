/*
 * Brings the stored sessions in line with those that the caller holds, either by writing all of
 * them anew or by working out the difference first. Both ways end in insertIfUserExists, which
 * skips a session without a user. Where a row is deleted to make room for its successor, both
 * steps run inside writeAllOrNothing, so a failure does not leave the session without a row.
 */
#include "engine/users/UserSessionSnapshotEngine.h"

#include "storage/Storage.h"
#include "storage/UserDao.h"
#include "storage/UserSessionSnapshotDao.h"

#include <QHash>

QList<UserSessionSnapshot> UserSessionSnapshotEngine::allUserSessionSnapshots() const
{
    return m_storage->userSessionSnapshotDao()->allUserSessionSnapshots();
}

void UserSessionSnapshotEngine::replaceAllUserSessionSnapshots(const QList<UserSessionSnapshot>& snapshots)
{
    writeAllOrNothing([&] {
        m_storage->userSessionSnapshotDao()->deleteAllUserSessionSnapshots();
        for (const UserSessionSnapshot& snapshot : snapshots)
            insertIfUserExists(snapshot);
    });
}

void UserSessionSnapshotEngine::syncUserSessionSnapshots(const QList<UserSessionSnapshot>& snapshots)
{
    // Compared with the rows, not with a memory of them, so that a write that was lost is made up for.
    QHash<QByteArray, UserSessionSnapshot> storedById;
    for (const UserSessionSnapshot& stored : allUserSessionSnapshots())
        storedById.insert(stored.m_userSessionId, stored);

    QList<UserSessionSnapshot> changed;
    for (const UserSessionSnapshot& snapshot : snapshots) {
        // take() also removes the entry, so what remains in storedById afterwards is unwanted.
        // With A and B stored and A and C given, an unchanged A is skipped, C finds no equal and
        // is written, and B is left over to be deleted. A session whose user is gone has no row,
        // so it counts as changed each time and is skipped again on insertion.
        if (storedById.take(snapshot.m_userSessionId) != snapshot)
            changed.append(snapshot);
    }
    for (const UserSessionSnapshot& unwanted : std::as_const(storedById))
        deleteUserSessionSnapshotByUserSessionId(unwanted.m_userSessionId);
    if (!changed.isEmpty()) {
        writeAllOrNothing([&] {
            for (const UserSessionSnapshot& snapshot : std::as_const(changed))
                replace(snapshot);
        });
    }
}

void UserSessionSnapshotEngine::setUserSessionSnapshot(const UserSessionSnapshot& snapshot)
{
    writeAllOrNothing([&] { replace(snapshot); });
}

// Callers wrap this in writeAllOrNothing, because a failure between the two steps would lose the
// stored session. If the user is gone, the old row goes and none takes its place.
void UserSessionSnapshotEngine::replace(const UserSessionSnapshot& snapshot)
{
    deleteUserSessionSnapshotByUserSessionId(snapshot.m_userSessionId);
    insertIfUserExists(snapshot);
}

void UserSessionSnapshotEngine::insertIfUserExists(const UserSessionSnapshot& snapshot)
{
    if (!m_storage->userDao()->findUserByUserId(snapshot.m_userId).isNull())
        m_storage->userSessionSnapshotDao()->insertUserSessionSnapshot(snapshot);
}

void UserSessionSnapshotEngine::deleteUserSessionSnapshotByUserSessionId(const QByteArray& userSessionId)
{
    m_storage->userSessionSnapshotDao()->deleteUserSessionSnapshotByUserSessionId(userSessionId);
}

void UserSessionSnapshotEngine::deleteUserSessionSnapshotsByUserId(qint64 userId)
{
    // Walks a list that was read beforehand, so deleting rows on the way does not disturb the
    // loop.
    for (const UserSessionSnapshot& stored : allUserSessionSnapshots()) {
        if (stored.m_userId == userId)
            deleteUserSessionSnapshotByUserSessionId(stored.m_userSessionId);
    }
}
