#include "storage/RoomPictureDao.h"

#include "storage/sqlite/dao/Daos.h"
#include "storage/sqlite/dao/SqlDao.h"

namespace storage_impl {

class RoomPictureDaoImpl final : public RoomPictureDao, SqlDao
{
public:
    using SqlDao::SqlDao;

    void insertOrReplaceRoomPicture(const RoomPicture& picture) override
    {
        store("INSERT OR REPLACE INTO ROOM_PICTURE VALUES (?, ?, ?, ?, ?)", picture);
    }

    void deleteRoomPictureByRoomId(qint64 roomId) override
    {
        exec("DELETE FROM ROOM_PICTURE WHERE ROOM_ID = ?", roomId);
    }

    RoomPicture findRoomPictureByRoomId(qint64 roomId) override
    {
        return first<RoomPicture>("SELECT * FROM ROOM_PICTURE WHERE ROOM_ID = ?", roomId);
    }

    qint64 roomPictureLastModifiedUtcMillisByRoomId(qint64 roomId) override
    {
        return first<std::optional<qint64>>(
                   "SELECT LAST_MODIFIED_UTC_MILLIS FROM ROOM_PICTURE WHERE ROOM_ID = ?", roomId)
            .value_or(-1);
    }

    qint64 roomPictureCount() override { return first<qint64>("SELECT COUNT (*) FROM ROOM_PICTURE"); }
};

std::unique_ptr<RoomPictureDao> createRoomPictureDao(DaoImplNeeds* needs)
{
    return std::make_unique<RoomPictureDaoImpl>(needs);
}

} // namespace storage_impl
