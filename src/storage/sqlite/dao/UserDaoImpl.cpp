#include "storage/UserDao.h"

#include "storage/sqlite/dao/Daos.h"
#include "storage/sqlite/dao/EntityIdCounter.h"
#include "storage/sqlite/dao/SqlDao.h"

namespace storage_impl {

class UserDaoImpl final : public UserDao, SqlDao
{
public:
    using SqlDao::SqlDao;

    qint64 nextUserId() override { return m_ids.nextEntityId(); }

    // INSERT OR REPLACE would delete another user of that name, and walk through all messages of this one.
    void insertOrReplaceUser(const User& user) override
    {
        store("INSERT INTO USER VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8) ON CONFLICT (USER_ID) DO UPDATE SET "
              "USER_NAME = ?2, PASSWORD_HASH = ?3, ACCOUNT_STATUS = ?4, IS_ADMIN = ?5, PROPERTIES = ?6, "
              "CREATED_UTC_MILLIS = ?7, LAST_MODIFIED_UTC_MILLIS = ?8",
              user);
    }

    void deleteUserByUserId(qint64 userId) override
    {
        exec("DELETE FROM USER_SESSION_SNAPSHOT WHERE USER_ID = ?", userId);
        exec("DELETE FROM USER WHERE USER_ID = ?", userId);
    }

    User findUserByUserId(qint64 userId) override
    {
        return first<User>("SELECT * FROM USER WHERE USER_ID = ?", userId);
    }

    User findUserByUserName(const QString& userName) override
    {
        return first<User>("SELECT * FROM USER WHERE USER_NAME = ?", userName);
    }

    UserSet selectAllUsers() override { return all<User>("SELECT * FROM USER ORDER BY USER_ID"); }

    UserSet selectUsersByAdminRole(bool isAdmin) override
    {
        return all<User>("SELECT * FROM USER WHERE (IS_ADMIN != 0) = ? ORDER BY USER_ID", isAdmin);
    }

private:
    EntityIdCounter m_ids{m_needs, EntityType::User};
};

std::unique_ptr<UserDao> createUserDao(DaoImplNeeds* needs)
{
    return std::make_unique<UserDaoImpl>(needs);
}

} // namespace storage_impl
