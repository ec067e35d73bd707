#include "storage/UserToRoomRelationDao.h"

#include "common/PercentFormatter.h"
#include "storage/sqlite/dao/Daos.h"
#include "storage/sqlite/dao/SqlDao.h"

#include <QDebug>
#include <QElapsedTimer>

namespace storage_impl {

class UserToRoomRelationDaoImpl final : public UserToRoomRelationDao, SqlDao
{
public:
    using SqlDao::SqlDao;

    void insertOrReplaceUserToRoomRelation(const UserToRoomRelation& relation) override
    {
        store("INSERT OR REPLACE INTO USER_TO_ROOM_RELATION VALUES (?, ?, ?)", relation);
    }

    void deleteUserToRoomRelationByUserIdAndRoomId(qint64 userId, qint64 roomId) override
    {
        exec("DELETE FROM USER_TO_ROOM_RELATION WHERE USER_ID = ? AND ROOM_ID = ?", userId, roomId);
    }

    UserToRoomRelationSet selectUserToRoomRelationsByUserId(qint64 userId) override
    {
        return all<UserToRoomRelation>(
            "SELECT * FROM USER_TO_ROOM_RELATION WHERE USER_ID = ? ORDER BY ROOM_ID", userId);
    }

    UserToRoomRelationSet selectUserToRoomRelationsByRoomId(qint64 roomId) override
    {
        return all<UserToRoomRelation>("SELECT * FROM USER_TO_ROOM_RELATION WHERE ROOM_ID = ?", roomId);
    }

    UserToRoomRelationSet selectUserToRoomRelationsByRoomIds(const FlatSet<qint64>& roomIds) override
    {
        return all<UserToRoomRelation>(
            {"SELECT * FROM USER_TO_ROOM_RELATION WHERE ROOM_ID IN (%1)", roomIds});
    }

    // The longest step of a large server's start, so it tells how far it is.
    UserToRoomRelationSet selectAllUserToRoomRelations() override
    {
        constexpr qsizetype RowsPerProgressLine = 50'000;

        const qint64 count = first<qint64>("SELECT COUNT (*) FROM USER_TO_ROOM_RELATION");
        qDebug() << "Reading" << count << "user-to-room relations...";
        QElapsedTimer timer;
        timer.start();

        QList<UserToRoomRelation> relations;
        relations.reserve(count);
        const auto takeRow = [&](SQLiteStatementWrapper& row) {
            relations.append(fromRow<UserToRoomRelation>(row));
            if (relations.size() % RowsPerProgressLine == 0 || relations.size() == count)
                qDebug().noquote() << relations.size() << "-"
                                   << PercentFormatter::format(relations.size(), count);
        };
        // The set sorts them. In the order of their key, nearly every row would lie on another page of the
        // file.
        each(takeRow, "SELECT * FROM USER_TO_ROOM_RELATION");

        qDebug() << "Done. Read" << relations.size() << "user-to-room relations in" << timer.elapsed()
                 << "millis.";
        return relations;
    }

    UserToRoomRelation findUserToRoomRelationByUserIdAndRoomId(qint64 userId, qint64 roomId) override
    {
        return first<UserToRoomRelation>(
            "SELECT * FROM USER_TO_ROOM_RELATION WHERE USER_ID = ? AND ROOM_ID = ?", userId, roomId);
    }

    FlatSet<qint64> userIdsByMutualRooms(qint64 userId) override
    {
        return all<qint64>("SELECT ?1 UNION SELECT USER_ID FROM USER_TO_ROOM_RELATION WHERE ROOM_ID IN "
                           "(SELECT ROOM_ID FROM USER_TO_ROOM_RELATION WHERE USER_ID = ?1)",
                           userId);
    }
};

std::unique_ptr<UserToRoomRelationDao> createUserToRoomRelationDao(DaoImplNeeds* needs)
{
    return std::make_unique<UserToRoomRelationDaoImpl>(needs);
}

} // namespace storage_impl
