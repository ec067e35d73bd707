/*
 * Builds the benchmark's database through the storage classes and opens it for use. The
 * Organisation constructor writes users and rooms first, then the memberships and messages that
 * name their ids. Ids and times follow from plain arithmetic, so a benchmark can work out which
 * rows exist. BareSqlite goes to such a file without the storage classes, and ends the program
 * when exec or prepare fails.
 */
#include "storage_cache/Organisation.h"

#include "storage/LocalDataItemDao.h"
#include "storage/RoomDao.h"
#include "storage/TextMessageDao.h"
#include "storage/UserDao.h"
#include "storage/UserToRoomRelationDao.h"
#include "storage/sqlite/StorageImpl.h"

#include <QLoggingCategory>

BareSqlite::BareSqlite(const QString& path)
{
    sqlite3_open(qUtf8Printable(path), &m_connection);
    exec("PRAGMA foreign_keys = ON");
}

BareSqlite::~BareSqlite()
{
    // sqlite3_close refuses to close a connection that still has statements. A finalized statement
    // drops out of the list, so asking for the first one again and again reaches the end.
    while (sqlite3_stmt* statement = sqlite3_next_stmt(m_connection, nullptr))
        sqlite3_finalize(statement);
    sqlite3_close(m_connection);
}

void BareSqlite::exec(const QString& sql)
{
    if (sqlite3_exec(m_connection, qUtf8Printable(sql), nullptr, nullptr, nullptr) != SQLITE_OK)
        qFatal("%s", sqlite3_errmsg(m_connection));
}

sqlite3_stmt* BareSqlite::prepare(const QString& sql)
{
    sqlite3_stmt* statement = nullptr;
    if (sqlite3_prepare_v2(m_connection, qUtf8Printable(sql), -1, &statement, nullptr) != SQLITE_OK)
        qFatal("%s", sqlite3_errmsg(m_connection));
    return statement;
}

qint64 BareSqlite::readTable(const QString& table)
{
    sqlite3_stmt* rows = prepare("SELECT * FROM " + table);
    const int columnCount = sqlite3_column_count(rows);
    QList<bool> isNumber;
    // A column counts as a number if it is declared as exactly INTEGER; one without a declared
    // type gives null, which qstrcmp takes as unequal.
    for (int column = 0; column < columnCount; ++column)
        isNumber.append(qstrcmp(sqlite3_column_decltype(rows, column), "INTEGER") == 0);

    qint64 byteCount = 0;
    while (sqlite3_step(rows) == SQLITE_ROW) {
        for (int column = 0; column < columnCount; ++column) {
            // A number adds 8 bytes even where the row holds NULL; in the other columns NULL and
            // empty blobs give no pointer and add nothing.
            if (isNumber.at(column)) {
                sqlite3_column_int64(rows, column);
                byteCount += sizeof(qint64);
            } else if (sqlite3_column_blob(rows, column)) {
                byteCount += sqlite3_column_bytes(rows, column);
            }
        }
    }
    return byteCount;
}

Organisation::Organisation(qint64 userCount, qint64 roomCount, qint64 messageCount)
{
    QLoggingCategory::setFilterRules("default.debug=false"); // the progress of loading
    StorageImpl storage(path());
    const qint64 now = 1'700'000'000'000;
    for (qint64 id = 1; id <= userCount; ++id) {
        const QString name = QString("user%1").arg(id);
        UserProperties profile;
        profile.m_firstName = "Alexandra";
        profile.m_lastName = QString("Miller %1").arg(id);
        profile.setEmailAddress(name + "@example.org");
        storage.userDao()->insertOrReplaceUser(
            User::of(id, name, User::passwordHash(name), UserStatus::Active, false, profile, now, now));
    }
    for (qint64 id = 1; id <= roomCount; ++id) {
        storage.roomDao()->insertOrReplaceRoom(
            Room::of(id, RoomType::Public, QString("Project %1").arg(id), RoomProperties(), now, now));
    }

    // Room by room, as they come about; the first member of each is its moderator.
    const qint64 membersPerRoom = userCount * RoomsPerUser / roomCount;
    // With 10,000 users and 20,000 rooms a room has 10 members: i = 0 puts user 1 into room 1, i =
    // 1 user 7920, and i = 10 opens room 2 with user 9191. As 7919 shares no factor with 10,000, a
    // run of 10,000 steps meets each user once, and 20 runs give each 20 rooms. roomCount has to
    // divide userCount * RoomsPerUser, or the last rooms get ids beyond roomCount.
    for (qint64 i = 0; i < userCount * RoomsPerUser; ++i) {
        UserToRoomRelationProperties properties;
        properties.m_isModerator = i % membersPerRoom == 0;
        storage.userToRoomRelationDao()->insertOrReplaceUserToRoomRelation(
            UserToRoomRelation::of(1 + i * 7919 % userCount, 1 + i / membersPerRoom, properties));
    }
    for (qint64 id = 1; id <= messageCount; ++id)
        storage.textMessageDao()->insertTextMessage(message(id, 1, 1));
}

const Organisation& Organisation::large()
{
    static const Organisation organisation(10'000, 20'000, 1'000'000);
    return organisation;
}

TextMessage Organisation::message(qint64 textMessageId, qint64 userId, qint64 roomId)
{
    // One millisecond per id, so that a time span can be worked out from ids.
    const qint64 now = 1'700'000'000'000 + textMessageId;
    TextMessageProperties properties;
    properties.m_textMessageReadTimestamps.insert(userId, now);
    return TextMessage::of(textMessageId, userId, roomId, 0, TextMessageType::Regular,
                           TextMarkupType::TextPlain,
                           QStringLiteral("Could you have a look at the figures before we meet at three?"),
                           properties, now, now);
}

std::unique_ptr<StorageCache> Organisation::open() const
{
    auto storage = std::make_unique<StorageImpl>(path());
    // This has to come before the StorageCache is made, so that it finds no snapshot of an earlier
    // one.
    storage->localDataItemDao()->deleteLocalDataItemsByDataType(LocalDataItemDataType::StorageCache);
    storage->commit();
    return std::make_unique<StorageCache>(std::move(storage));
}
