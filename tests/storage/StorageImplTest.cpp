/*
 * Tests what the storage does to its file: the tables and permissions it creates, when it locks
 * and when it commits. Writes collect in an open transaction until the event loop runs, commit()
 * is called or the storage is destroyed. A second connection to the same file shows what another
 * program would see at each point, as it reads committed rows only and is refused an exclusive
 * lock while the storage holds a lock.
 */
#include "StorageFixture.h"

#include "storage/LocalDataItemDao.h"
#include "storage/UserDao.h"
#include "storage/sqlite/SQLiteDatabase.h"
#include "storage/sqlite/StorageImpl.h"
#include "support/Wait.h"

#include <QFileInfo>

using testing::ElementsAre;

namespace {

struct Transactions : StorageFixture
{
    // Unlike query() of the fixture, this does not commit first, so it can show that rows are
    // still pending.
    QStringList committedUsers() const
    {
        return storage.query("SELECT USER_NAME FROM USER ORDER BY USER_ID");
    }
};

using EntityIds = StorageFixture;

struct ReadLocks : StorageFixture
{
    ReadLocks()
    {
        // The fixture's own rows are still uncommitted here and would keep the file locked.
        storage->commit();
        // Without a wait, a locked file makes the attempt fail at once.
        other.exec("PRAGMA busy_timeout = 0");
    }

    // For another program that wants to write.
    bool isLocked()
    {
        // An exclusive lock is granted only when nobody else is reading or writing, so even a
        // shared lock is noticed. The ROLLBACK gives it up again at once.
        return failureOf([&] { other.exec("BEGIN EXCLUSIVE; ROLLBACK"); }) != "no failure";
    }

    SQLiteDatabase other{storage.path()};
};

} // namespace

TEST(StorageImpl, createsThirteenTablesAndNineIndexes)
{
    const TemporaryStorage storage;
    // Leaves out what SQLite creates for itself, and sorts by type in descending order so that
    // tables come before indexes.
    EXPECT_THAT(storage.query(
                    "SELECT name FROM sqlite_schema WHERE name NOT GLOB 'sqlite_*' ORDER BY type DESC, name"),
                ElementsAre("ATTACHMENT", "ATTACHMENT_DOWNLOAD_TASK", "ATTACHMENT_UPLOAD_TASK", "ID_COUNTER",
                            "LOCAL_DATA_ITEM", "ROOM", "ROOM_PICTURE", "SERVER_PROPERTY", "TEXT_MESSAGE",
                            "USER", "USER_PICTURE", "USER_SESSION_SNAPSHOT", "USER_TO_ROOM_RELATION",
                            "IDX_ATTACHMENT_ROOM_ID", "IDX_ATTACHMENT_TEXT_MESSAGE_ID",
                            "IDX_LOCAL_DATA_ITEM_DATA_TYPE", "IDX_TEXT_MESSAGE_ROOM_ID",
                            "IDX_TEXT_MESSAGE_USER_ID", "IDX_USER_IS_ADMIN",
                            "IDX_USER_TO_ROOM_RELATION_ROOM_ID", "IDX_USER_TO_ROOM_RELATION_USER_ID",
                            "IDX_USER_USER_NAME"));
}

TEST(StorageImpl, worksWithAFileThatKeepsItsTextsInUtf16)
{
    TemporaryDatabase file;
    SQLiteDatabase(file.path()).exec("PRAGMA encoding = 'UTF-16'; CREATE TABLE T (A); DROP TABLE T");

    const std::unique_ptr<Storage> storage = file.open();
    const User user = addUser(storage.get(), "Zoë");
    const TextMessage message = addMessage(storage.get(), user, addRoom(storage.get()), "Grüße");
    storage->commit();
    EXPECT_EQ(storage->userDao()->findUserByUserName("Zoë"), user);
    EXPECT_EQ(storage->textMessageDao()->findTextMessageByTextMessageId(1), message);

    // As a text, not as a blob.
    file.query("UPDATE TEXT_MESSAGE SET TEXT_MESSAGE_TEXT = 'Grüße'");
    EXPECT_EQ(storage->textMessageDao()->findTextMessageByTextMessageId(1), message);
}

TEST(StorageImpl, whatItCreatesIsForItsOwnerAlone)
{
    const QTemporaryDir root;
    StorageImpl storage(root.filePath("new/folder/data.db"));
    // The user is not committed yet, so the journal exists while its permissions are checked.
    addUser(&storage, "ann");

    const QFile::Permissions forOthers =
        QFile::ReadGroup | QFile::WriteGroup | QFile::ReadOther | QFile::WriteOther;
    for (const char* name : {"new/folder", "new/folder/data.db", "new/folder/data.db-journal"}) {
        const QFileInfo info(root.filePath(name));
        EXPECT_TRUE(info.exists()) << name;
        EXPECT_FALSE(info.permissions() & forOthers) << name;
    }
}

TEST(StorageImpl, refusesAPathWithoutAPlace)
{
    const TemporaryStorage other;
    EXPECT_EQ(failureOf([] { StorageImpl(""); }), "The databaseFilePathName is empty.");
    // The path leads through a database file, inside which no folder can be created.
    EXPECT_EQ(failureOf([&] { StorageImpl(other.path() + "/inside/data.db"); }),
              "Cannot create folder: " + other.path() + "/inside");
}

TEST_F(ReadLocks, lastFromTheFirstQueryToTheEndOfTheFunction)
{
    const auto read = [&] { storage->userDao()->findUserByUserId(ann.m_userId); };
    storage->readUnderOneLock([&] {
        EXPECT_FALSE(isLocked());
        // A nested call has to join the outer one: its end must not release the lock, which the
        // next line still finds.
        storage->readUnderOneLock(read);
        EXPECT_TRUE(isLocked());
    });
    EXPECT_FALSE(isLocked());

    const auto readAndFail = [&] {
        read();
        throw DataLayerException("here", "no");
    };
    EXPECT_THROW(storage->readUnderOneLock(readAndFail), DataLayerException);
    EXPECT_FALSE(isLocked());

    // A query outside readUnderOneLock() leaves no lock behind.
    read();
    EXPECT_FALSE(isLocked());
}

TEST_F(ReadLocks, standInTheWayOfNoWrite)
{
    storage->readUnderOneLock([&] {
        storage->userDao()->findUserByUserId(ann.m_userId);
        // A write and a commit inside the reading function have to work, and a later query in it
        // sees the new row.
        addUser(storage.get(), "cy");
        storage->commit();
        EXPECT_EQ(storage->userDao()->selectAllUsers().size(), 3);
    });
    EXPECT_FALSE(isLocked());
}

TEST_F(Transactions, theWritesOfOnePassAreCommittedTogetherByTheEventLoop)
{
    EXPECT_THAT(committedUsers(), ElementsAre());
    runPendingEvents();
    EXPECT_THAT(committedUsers(), ElementsAre("ann", "bob"));

    addUser(storage.get(), "cy");
    EXPECT_THAT(committedUsers(), ElementsAre("ann", "bob"));
    runPendingEvents();
    EXPECT_THAT(committedUsers(), ElementsAre("ann", "bob", "cy"));
}

TEST_F(Transactions, commitAndDestructionDoNotWaitForTheEventLoop)
{
    storage->commit();
    EXPECT_THAT(committedUsers(), ElementsAre("ann", "bob"));

    addUser(storage.get(), "cy");
    storage.reopen();
    EXPECT_THAT(committedUsers(), ElementsAre("ann", "bob", "cy"));
}

TEST_F(Transactions, aRefusedStatementTakesNoOtherWithIt)
{
    // The name is taken. Only this statement may be undone: ann and bob are pending in the same
    // transaction and must stay.
    EXPECT_THROW(addUser(storage.get(), "ann"), DataLayerException);
    addUser(storage.get(), "cy");
    runPendingEvents();
    EXPECT_THAT(committedUsers(), ElementsAre("ann", "bob", "cy"));
}

TEST_F(EntityIds, countFromOneForEachTypeAndAreNotReused)
{
    const TextMessage message = addMessage(storage.get(), ann, lobby);
    EXPECT_EQ(message.m_textMessageId, 1);
    storage->textMessageDao()->deleteTextMessageByTextMessageId(1);
    storage.reopen();

    EXPECT_EQ(storage->textMessageDao()->nextTextMessageId(), 2);
    EXPECT_EQ(storage->userDao()->nextUserId(), 3);
    EXPECT_EQ(storage->attachmentDao()->nextAttachmentId(), 1);
    EXPECT_EQ(storage->localDataItemDao()->nextLocalDataItemId(), 1);
    // The second number is the next id to hand out. Users have drawn 1, 2 and 3, the last one just
    // above, so theirs is 4.
    EXPECT_THAT(query("SELECT * FROM ID_COUNTER"), ElementsAre("1|4", "2|3", "3|3", "5|2", "6|2"));
}
