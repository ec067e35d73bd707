/*
 * Stores items and server properties through two DAOs and checks them through the same DAOs or, by
 * query(), with plain SQL from a second connection. Items of type Snapshot get special care:
 * storing one installs triggers in the file, and the next change to another table, from whichever
 * connection, makes them delete it. Deleting the Snapshot type removes the triggers too. Ids start
 * at 1 in a new file, which is why the tests can look items up by 1 or 2.
 */
#include "StorageFixture.h"

#include "storage/LocalDataItemDao.h"
#include "storage/ServerPropertyDao.h"

using testing::ElementsAre;

namespace {

constexpr auto ReadTimes = LocalDataItemDataType::TextMessagesReadTimestamps;
constexpr auto Snapshot = LocalDataItemDataType::StorageCache;

using ServerProperties = StorageFixture;

struct LocalData : StorageFixture
{
    LocalDataItemDao* dao() const { return storage->localDataItemDao(); }

    LocalDataItem addItem(LocalDataItemDataType type)
    {
        // The id has to be drawn before the item is stored: drawing one changes ID_COUNTER, and a
        // change there would remove a snapshot that is already in the file.
        const auto item = LocalDataItem::of(dao()->nextLocalDataItemId(), type, hex("00 01"));
        dao()->insertOrReplaceLocalDataItem(item);
        return item;
    }

    bool hasSnapshot() const { return !dao()->selectLocalDataItemsByDataType(Snapshot, -1).isEmpty(); }
    QStringList triggers() { return query("SELECT name FROM sqlite_schema WHERE type = 'trigger'"); }
};

} // namespace

TEST_F(ServerProperties, thereIsOneOfEachType)
{
    ServerPropertyDao* dao = storage->serverPropertyDao();
    dao->insertOrReplaceServerProperty(ServerProperty::fromServerId("old"));
    dao->insertOrReplaceServerProperty(ServerProperty::fromServerId("new"));

    EXPECT_EQ(dao->findServerPropertyByServerPropertyType(ServerPropertyType::ServerId).toServerId(), "new");
    EXPECT_TRUE(dao->findServerPropertyByServerPropertyType(ServerPropertyType::WebClientOptions).isNull());
    EXPECT_THAT(query("SELECT COUNT (*) FROM SERVER_PROPERTY"), ElementsAre("1"));
}

TEST_F(ServerProperties, damagedBytesAreNotHandedOn)
{
    query("INSERT INTO SERVER_PROPERTY VALUES (9, x'ffff')");
    EXPECT_EQ(storage->serverPropertyDao()->findServerPropertyByServerPropertyType(
                  ServerPropertyType::SmtpServerOptions),
              ServerProperty::fromSmtpServerOptions(SmtpServerOptions()));
}

TEST_F(LocalData, itemsAreSelectedByTypeUpToALimit)
{
    const LocalDataItem first = addItem(ReadTimes);
    const LocalDataItem other = addItem(LocalDataItemDataType::Undefined);
    LocalDataItem second = addItem(ReadTimes);
    second.m_data = "replaced";
    // The id is still 3, so this rewrites the row, and the item still comes after the first one.
    dao()->insertOrReplaceLocalDataItem(second);

    EXPECT_THAT(dao()->selectLocalDataItemsByDataType(ReadTimes, -1), ElementsAre(first, second));
    EXPECT_THAT(dao()->selectLocalDataItemsByDataType(ReadTimes, 1), ElementsAre(first));
    EXPECT_THAT(dao()->selectLocalDataItemsByDataType(ReadTimes, 0), ElementsAre());
    EXPECT_THAT(triggers(), ElementsAre());

    dao()->deleteLocalDataItemsByDataType(ReadTimes);
    EXPECT_TRUE(dao()->findLocalDataItemByLocalDataItemId(1).isNull());
    EXPECT_EQ(dao()->findLocalDataItemByLocalDataItemId(2), other);
    dao()->deleteLocalDataItemByLocalDataItemId(2);
    EXPECT_TRUE(dao()->findLocalDataItemByLocalDataItemId(2).isNull());
}

TEST_F(LocalData, aSnapshotLastsUntilAnybodyChangesAnotherTable)
{
    const LocalDataItem bystander = addItem(ReadTimes);
    // The changes are rewriting a user with equal values, drawing an id, and an insertion and a
    // deletion by a second connection.
    const std::function<void()> changes[] = {
        [&] { storage->userDao()->insertOrReplaceUser(ann); },
        [&] { storage->roomDao()->nextRoomId(); },
        [&] { query("INSERT INTO SERVER_PROPERTY VALUES (1, x'')"); },
        [&] { query("DELETE FROM USER_TO_ROOM_RELATION"); },
    };
    for (const auto& change : changes) {
        addItem(Snapshot);
        // The snapshot has to survive closing and opening the storage, so neither may count as a
        // change.
        storage.reopen();
        EXPECT_TRUE(hasSnapshot());
        change();
        EXPECT_FALSE(hasSnapshot()) << &change - changes;
    }
    EXPECT_EQ(dao()->findLocalDataItemByLocalDataItemId(1), bystander);
}

TEST_F(LocalData, theTriggersGoWhenTheSnapshotsAreDeletedByType)
{
    addItem(Snapshot);
    dao()->deleteLocalDataItemsByDataType(ReadTimes);
    // Three triggers for each of the 12 tables other than LOCAL_DATA_ITEM.
    EXPECT_EQ(triggers().size(), 36);
    EXPECT_THAT(triggers(), testing::Contains("ON_ROOM_ROW_INSERT"));

    dao()->deleteLocalDataItemsByDataType(Snapshot);
    EXPECT_FALSE(hasSnapshot());
    EXPECT_THAT(triggers(), ElementsAre());
}

TEST_F(LocalData, tablesThatOthersHaveAddedDoNotStopASnapshot)
{
    // The name would break SQL that left it unquoted or passed it on to QString::arg.
    // AUTOINCREMENT and ANALYZE make SQLite add tables of its own, which cannot have triggers, so
    // the count only grows from 36 to 39, by the three of this table.
    query(R"(CREATE TABLE "an ""odd"" %2; name" (ID INTEGER PRIMARY KEY AUTOINCREMENT))");
    query("ANALYZE");

    addItem(Snapshot);
    EXPECT_TRUE(hasSnapshot());
    EXPECT_EQ(triggers().size(), 39);
}
