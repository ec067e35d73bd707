#include "storage/UserPictureDao.h"

#include "storage/sqlite/dao/Daos.h"
#include "storage/sqlite/dao/SqlDao.h"

namespace storage_impl {

class UserPictureDaoImpl final : public UserPictureDao, SqlDao
{
public:
    using SqlDao::SqlDao;

    void insertOrReplaceUserPicture(const UserPicture& picture) override
    {
        store("INSERT OR REPLACE INTO USER_PICTURE VALUES (?, ?, ?, ?, ?)", picture);
    }

    void deleteUserPictureByUserId(qint64 userId) override
    {
        exec("DELETE FROM USER_PICTURE WHERE USER_ID = ?", userId);
    }

    UserPicture findUserPictureByUserId(qint64 userId) override
    {
        return first<UserPicture>("SELECT * FROM USER_PICTURE WHERE USER_ID = ?", userId);
    }

    qint64 userPictureLastModifiedUtcMillisByUserId(qint64 userId) override
    {
        return first<std::optional<qint64>>(
                   "SELECT LAST_MODIFIED_UTC_MILLIS FROM USER_PICTURE WHERE USER_ID = ?", userId)
            .value_or(-1);
    }

    qint64 userPictureCount() override { return first<qint64>("SELECT COUNT (*) FROM USER_PICTURE"); }
};

std::unique_ptr<UserPictureDao> createUserPictureDao(DaoImplNeeds* needs)
{
    return std::make_unique<UserPictureDaoImpl>(needs);
}

} // namespace storage_impl
