#include "storage/RoomDao.h"

#include "model/SizeLimits.h"
#include "storage/sqlite/dao/Daos.h"
#include "storage/sqlite/dao/EntityIdCounter.h"
#include "storage/sqlite/dao/SqlDao.h"

namespace storage_impl {

// Names from before there was a limit are read cut to it: see AttachmentDaoImpl.cpp.
#define SELECT_ROOMS                                                                                         \
    "SELECT ROOM_ID, ROOM_TYPE, "                                                                            \
    "iif(length(CAST(ROOM_NAME AS BLOB)) > 10000, substr(ROOM_NAME, 1, 10000), ROOM_NAME), "                 \
    "PROPERTIES, CREATED_UTC_MILLIS, LAST_MODIFIED_UTC_MILLIS FROM ROOM "
static_assert(RoomNameLimit.max() == 10'000);

class RoomDaoImpl final : public RoomDao, SqlDao
{
public:
    using SqlDao::SqlDao;

    qint64 nextRoomId() override { return m_ids.nextEntityId(); }

    // INSERT OR REPLACE would walk through all messages of the room.
    void insertOrReplaceRoom(const Room& room) override
    {
        store("INSERT INTO ROOM VALUES (?1, ?2, ?3, ?4, ?5, ?6) ON CONFLICT (ROOM_ID) DO UPDATE SET "
              "ROOM_TYPE = ?2, ROOM_NAME = ?3, PROPERTIES = ?4, CREATED_UTC_MILLIS = ?5, "
              "LAST_MODIFIED_UTC_MILLIS = ?6",
              room);
    }

    Room findRoomByRoomId(qint64 roomId) override
    {
        return first<Room>(SELECT_ROOMS "WHERE ROOM_ID = ?", roomId);
    }

    RoomSet selectAllRooms() override { return all<Room>(SELECT_ROOMS "ORDER BY ROOM_ID"); }

    void deleteRoomByRoomId(qint64 roomId) override { exec("DELETE FROM ROOM WHERE ROOM_ID = ?", roomId); }

private:
    EntityIdCounter m_ids{m_needs, EntityType::Room};
};

std::unique_ptr<RoomDao> createRoomDao(DaoImplNeeds* needs)
{
    return std::make_unique<RoomDaoImpl>(needs);
}

} // namespace storage_impl
