// What a full disk, a lock, a damaged file and a kill do. The fixture ends each test with SQLite's own
// checks.
#include "StorageFixture.h"

#include "common/CommitQueue.h"
#include "storage/sqlite/SQLiteDatabase.h"
#include "support/Wait.h"
#include "support/storage/FullDisk.h"

#include <QFile>
#include <QScopeGuard>

#include <csignal>
#include <sys/fsuid.h>
#include <thread>

using testing::ElementsAre;

namespace {

// More than SQLite holds in memory: a transaction with it writes to the file before its commit.
const QString hugeText(40'000'000, 'x');

constexpr uid_t NobodyId = 65534;

struct Faults : StorageFixture
{
    Faults() { storage->commit(); }

    QStringList committedUsers() const
    {
        return storage.query("SELECT USER_NAME FROM USER ORDER BY USER_ID");
    }

    User addUserAndTell(const QString& name)
    {
        const User user = addUser(storage.get(), name);
        storage->commitQueue()->afterCommit(
            storage.get(), [this, name] { told += name; }, [this, name] { told += "not " + name; });
        return user;
    }

    QStringList told;
};

} // namespace

TEST_F(Faults, aFullDiskAtTheCommitLosesThatTransactionOnly)
{
    const User lost = addUserAndTell("lost");
    {
        const FullDisk fullDisk;
        runPendingEvents();
    }
    EXPECT_TRUE(log.contains("database or disk is full; COMMIT"));
    EXPECT_THAT(told, ElementsAre("not lost"));
    EXPECT_THAT(storage->userDao()->selectAllUsers(), ElementsAre(ann, bob));

    const User cy = addUser(storage.get(), "cy");
    runPendingEvents();
    EXPECT_THAT(committedUsers(), ElementsAre("ann", "bob", "cy"));
    EXPECT_GT(cy.m_userId, lost.m_userId) << "the lost user's sessions would be his";
}

TEST_F(Faults, afterAFullDiskInAStatementTheSamePassWritesAgain)
{
    const TextMessage stored = addMessage(storage.get(), ann, lobby);
    storage->commit();
    TextMessage lost = stored;
    lost.m_lastModifiedUtcMillis = 99;
    storage->textMessageDao()->updateAllButText(lost);
    addUserAndTell("lost");
    {
        const FullDisk fullDisk;
        EXPECT_EQ(failureOf([&] { addMessage(storage.get(), ann, lobby, hugeText); }),
                  "database or disk is full");
    }
    addUserAndTell("cy");
    EXPECT_THAT(committedUsers(), ElementsAre("ann", "bob"));
    runPendingEvents();

    EXPECT_THAT(committedUsers(), ElementsAre("ann", "bob", "cy"));
    EXPECT_THAT(told, ElementsAre("not lost", "cy"));
    EXPECT_EQ(storage->textMessageDao()->findTextMessageByTextMessageId(1), stored);
}

TEST_F(Faults, afterAFullDiskUnderAReadLockTheSameFunctionReadsAndWritesAgain)
{
    storage->readUnderOneLock([&] {
        EXPECT_EQ(storage->userDao()->findUserByUserId(ann.m_userId), ann);
        {
            const FullDisk fullDisk;
            EXPECT_EQ(failureOf([&] { addMessage(storage.get(), ann, lobby, hugeText); }),
                      "database or disk is full");
        }
        EXPECT_EQ(storage->userDao()->findUserByUserId(ann.m_userId), ann);
        addUser(storage.get(), "cy");
    });
    runPendingEvents();
    EXPECT_THAT(committedUsers(), ElementsAre("ann", "bob", "cy"));
}

TEST_F(Faults, whatIsWrittenOnlyWithTheCommitIsLostAndUndoneWithTheRest)
{
    const TextMessage stored = addMessage(storage.get(), ann, lobby, hugeText);
    storage->commit();
    TextMessage changed = stored;
    changed.m_lastModifiedUtcMillis = 99;
    const auto change = [&] {
        storage->textMessageDao()->updateAllButText(changed);
        addUserAndTell("lost");
        storage->textMessageDao()->updateAllButText(changed);
    };
    change();
    {
        const FullDisk fullDisk;
        runPendingEvents();
    }
    EXPECT_THAT(told, ElementsAre("not lost"));
    EXPECT_EQ(storage->textMessageDao()->findTextMessageByTextMessageId(1), stored);

    const auto failHalfWay = [&] {
        change();
        throw DataLayerException("here", "no");
    };
    EXPECT_THROW(storage->writeAllOrNothing(failHalfWay), DataLayerException);
    EXPECT_EQ(storage->textMessageDao()->findTextMessageByTextMessageId(1), stored);

    change();
    runPendingEvents();
    EXPECT_EQ(storage->textMessageDao()->findTextMessageByTextMessageId(1), changed);
}

TEST_F(Faults, aFullDiskAtShutdownIsLogged)
{
    addUser(storage.get(), "lost");
    {
        const FullDisk fullDisk;
        storage.reopen();
    }
    EXPECT_TRUE(log.contains("database or disk is full; COMMIT"));
    EXPECT_THAT(storage->userDao()->selectAllUsers(), ElementsAre(ann, bob));
}

TEST_F(Faults, aFailedCommitThatKeepsItsWritesIsRolledBack)
{
    // A deferred foreign key makes the commit fail, and leaves the transaction open.
    const User cy = addUser(storage.get(), "cy");
    query("CREATE TABLE OBSTACLE (USER_ID REFERENCES USER DEFERRABLE INITIALLY DEFERRED)");
    query("INSERT INTO OBSTACLE VALUES (3)");
    addUserAndTell("lost");
    storage->userDao()->deleteUserByUserId(cy.m_userId);
    runPendingEvents();
    EXPECT_TRUE(log.contains("constraint failed; COMMIT"));

    addUserAndTell("after");
    runPendingEvents();
    EXPECT_THAT(committedUsers(), ElementsAre("ann", "bob", "cy", "after"));
    EXPECT_THAT(told, ElementsAre("not lost", "after"));
}

TEST_F(Faults, whatIsUndoneIsNotToldOfAndTheRestIs)
{
    addUserAndTell("before");
    const auto failHalfWay = [&] {
        addUserAndTell("undone");
        throw DataLayerException("here", "no");
    };
    EXPECT_THROW(storage->writeAllOrNothing(failHalfWay), DataLayerException);
    addUserAndTell("after");
    EXPECT_THAT(told, ElementsAre());

    runPendingEvents();
    EXPECT_THAT(told, ElementsAre("before", "not undone", "after"));
    EXPECT_THAT(committedUsers(), ElementsAre("ann", "bob", "before", "after"));
}

TEST_F(Faults, aLockIsLoggedAndWaitedFor)
{
    SQLiteDatabase backup(storage.path());
    backup.exec("BEGIN IMMEDIATE");
    const std::jthread releaser([&](const std::stop_token& test) {
        while (!test.stop_requested() && !log.contains("Waiting for another program to unlock the database:"))
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        backup.exec("COMMIT");
    });

    storage->readUnderOneLock([&] {
        EXPECT_EQ(storage->userDao()->findUserByUserId(ann.m_userId), ann);
        addUser(storage.get(), "cy");
    });
    storage->commit();
    EXPECT_THAT(committedUsers(), ElementsAre("ann", "bob", "cy"));
}

TEST_F(Faults, aKillLosesWhatWasNotCommittedAndNothingElse)
{
    const auto writeAndDie = [&] {
        const std::unique_ptr<Storage> doomed = storage.open();
        addUser(doomed.get(), "committed");
        doomed->commit();
        addUser(doomed.get(), "lost");
        addMessage(doomed.get(), ann, lobby, hugeText);
        std::raise(SIGKILL);
    };
    EXPECT_EXIT(writeAndDie(), testing::KilledBySignal(SIGKILL), "");
    ASSERT_GT(QFile(storage.path()).size(), hugeText.size() / 10) << "a part should be written already";

    storage.reopen();
    EXPECT_THAT(committedUsers(), ElementsAre("ann", "bob", "committed"));
    EXPECT_EQ(storage->textMessageDao()->textMessageCount(), 0);
}

TEST(DamagedFile, thatIsNoDatabaseIsRefusedAndLeftAlone)
{
    const TemporaryDatabase database;
    const QByteArray junk(5000, 'j');
    QFile file(database.path());
    ASSERT_TRUE(file.open(QFile::ReadWrite | QFile::Unbuffered));
    file.write(junk);

    EXPECT_TRUE(failureOf([&] { return database.open(); }).startsWith("file is not a database; "));
    file.seek(0);
    EXPECT_EQ(file.readAll(), junk);
}

TEST(WriteProtectedFile, isRefused)
{
    const TemporaryDatabase database;
    ASSERT_TRUE(database.open());
    QFile::setPermissions(database.folder(), QFile::Permissions(0x7755));
    QFile::setPermissions(database.path(), QFile::Permissions(0x4444));

    const int user = setfsuid(NobodyId); // root may write to any file
    const auto restoreUser = qScopeGuard([&] { setfsuid(user); });
    EXPECT_THAT(failureOf([&] { return database.open(); }).toStdString(),
                testing::StartsWith("The database file is not writable: "));
}

TEST(DamagedFile, aDestroyedPageFailsItsTableAndNoOther)
{
    TemporaryStorage storage;
    const User ann = addUser(storage.get(), "ann");
    addMessage(storage.get(), ann, addRoom(storage.get()));
    storage->commit();

    const qint64 pageSize = storage.query("PRAGMA page_size")[0].toInt();
    const qint64 page =
        storage.query("SELECT rootpage FROM sqlite_schema WHERE name = 'TEXT_MESSAGE'")[0].toInt();
    QFile file(storage.path());
    ASSERT_TRUE(file.open(QFile::ReadWrite) && file.seek((page - 1) * pageSize));
    file.write(QByteArray(pageSize, 'j'));
    file.close();
    storage.reopen();

    EXPECT_EQ(failureOf([&] { storage->textMessageDao()->findTextMessageByTextMessageId(1); }),
              "database disk image is malformed");
    EXPECT_EQ(storage->userDao()->findUserByUserName("ann"), ann);
}

TEST_F(Faults, aLockIsWaitedForAlsoByWhatIsWrittenWithTheCommit)
{
    addMessage(storage.get(), ann, lobby, "hi");
    storage->commit();
    SQLiteDatabase backup(storage.path());
    backup.exec("BEGIN IMMEDIATE");
    {
        const std::jthread releaser([&](const std::stop_token& test) {
            while (!test.stop_requested()
                   && !log.contains("Waiting for another program to unlock the database:"))
                std::this_thread::sleep_for(std::chrono::milliseconds(5));
            backup.exec("COMMIT");
        });
        storage->readUnderOneLock([&] {
            TextMessage message = storage->textMessageDao()->findTextMessageByTextMessageId(1);
            message.m_lastModifiedUtcMillis = 99;
            storage->textMessageDao()->updateAllButText(message);
            EXPECT_EQ(storage->userDao()->findUserByUserId(ann.m_userId), ann);
            storage->commitQueue()->afterCommit(
                storage.get(), [this] { told += "stored"; }, [this] { told += "lost"; });
        });
        runPendingEvents();
    }
    EXPECT_THAT(told, ElementsAre("stored"));
}
