#include "storage/UserSessionSnapshotDao.h"

#include "common/ByteArrayUtil.h"
#include "storage/sqlite/dao/Daos.h"
#include "storage/sqlite/dao/SqlDao.h"

#include <QDebug>

namespace storage_impl {

class UserSessionSnapshotDaoImpl final : public UserSessionSnapshotDao, SqlDao
{
public:
    using SqlDao::SqlDao;

    QList<UserSessionSnapshot> allUserSessionSnapshots() const override
    {
        QList<UserSessionSnapshot> snapshots;
        for (UserSessionSnapshot& snapshot :
             all<UserSessionSnapshot>("SELECT * FROM USER_SESSION_SNAPSHOT")) {
            snapshot.m_userSessionId =
                ByteArrayUtil::fromSecretHex(snapshot.m_userSessionId).value_or(QByteArray());
            if (snapshot.m_userSessionId.isEmpty())
                qCritical() << "Cannot parse userSessionIdHex: of user" << snapshot.m_userId;
            else
                snapshots.append(snapshot);
        }
        return snapshots;
    }

    // The id is stored as a blob of hexadecimal digits. A text with the same digits would not compare equal.
    void insertUserSessionSnapshot(const UserSessionSnapshot& snapshot) override
    {
        exec("INSERT INTO USER_SESSION_SNAPSHOT VALUES (?, ?, ?, ?)", snapshot.m_userSessionId.toHex(),
             snapshot.m_userId, snapshot.m_properties, snapshot.m_lastAccessedByClientUtcMillis);
    }

    void deleteUserSessionSnapshotByUserSessionId(const QByteArray& userSessionId) override
    {
        exec("DELETE FROM USER_SESSION_SNAPSHOT WHERE USER_SESSION_ID = ?", userSessionId.toHex());
    }

    void deleteAllUserSessionSnapshots() override { exec("DELETE FROM USER_SESSION_SNAPSHOT"); }
};

std::unique_ptr<UserSessionSnapshotDao> createUserSessionSnapshotDao(DaoImplNeeds* needs)
{
    return std::make_unique<UserSessionSnapshotDaoImpl>(needs);
}

} // namespace storage_impl
