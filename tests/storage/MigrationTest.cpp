/*
 * Converts a v8 database into a v9 one in a temporary folder and judges the outcome by the
 * returned flag, the log, the names of the files left behind and the contents of the new file. The
 * fixture writes a v8 file first; a test may then damage it, add stray files or kill the
 * conversion halfway. Two rules run through the tests: the conversion leaves the bytes of the v8
 * file as they are, and the v9 name appears only once the work is complete, with unfinished work
 * kept under other names.
 */
#include "StorageFixture.h"

#include "storage/UserPictureDao.h"
#include "storage/migration/V8ToV9DatabaseConvertor.h"
#include "storage/sqlite/SQLiteDatabase.h"
#include "support/storage/FullDisk.h"
#include "support/storage/V8Database.h"

#include <QDir>
#include <QRegularExpression>

#include <csignal>

using testing::ElementsAre;

namespace {

constexpr char V8Name[] = "tarnel_server_database_v8.db";
constexpr char V9Name[] = "tarnel_server_database_v9.db";

struct Migration : testing::Test
{
    Migration() { writeV8Database(dir.filePath(V8Name)); }

    bool convert() const { return V8ToV9DatabaseConvertor::tryToConvertIfNotExists(dir.path()); }
    void changeV8(const QString& sql) const { SQLiteDatabase(dir.filePath(V8Name)).exec(sql); }
    QStringList files() const { return dir.entryList({"*"}, QDir::Files); }

    QByteArray v8Bytes() const
    {
        QFile file(dir.filePath(V8Name));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }

    // Call this before a conversion succeeds in the same test: once a v9 file is there, convert()
    // leaves it alone and returns true.
    void expectFailure()
    {
        const QByteArray before = v8Bytes();
        EXPECT_FALSE(convert());
        EXPECT_TRUE(log.contains("Database conversion failed: \""));
        EXPECT_FALSE(log.contains("Done converting database."));
        EXPECT_THAT(files(), ElementsAre(V8Name));
        EXPECT_EQ(v8Bytes(), before);
    }

    LogCapture log;
    // Supplies the folder and the v9 path, but there is no file until it is opened. It must be
    // declared before dir, which takes its folder from it.
    TemporaryDatabase v9;
    QDir dir{v9.folder()};
};

TEST_F(Migration, saysWhatToRepair)
{
    // The changes pile up in one v8 file, and each time the newest must be the one reported. So
    // each has to stop the conversion earlier than those before it: the relation to room 9 is
    // reported while attachment 9, with its reference to 99, is still in the file. Giving both
    // users the name 'ann' makes the row of user 2 collide with that of user 1.
    const std::pair<const char*, const char*> cases[] = {
        {"INSERT INTO ATTACHMENT SELECT 9, 99, ROOM_ID, 2, '', 0, x'', NULL, 0, 0 FROM ATTACHMENT",
         "FOREIGN KEY constraint failed; table ATTACHMENT, row ATTACHMENT_ID = 9"},
        {"INSERT INTO USER_TO_ROOM_RELATION VALUES (2, 9, 0)",
         "FOREIGN KEY constraint failed; table USER_TO_ROOM_RELATION, row USER_ID = 2 AND ROOM_ID = 9"},
        {"UPDATE USER SET USER_NAME = 'ann'",
         "UNIQUE constraint failed: USER.USER_NAME; table USER, row USER_ID = 2"},
        {"ALTER TABLE ROOM RENAME ROOM_NAME TO OTHER", "no such column: ROOM_NAME; table ROOM\""},
        {"DROP TABLE ROOM", "no such table: ROOM"},
    };
    for (const auto& [change, reason] : cases) {
        changeV8(change);
        expectFailure();
        EXPECT_TRUE(log.contains(reason)) << reason;
    }
}

// Each parameter is one SQL statement that damages a v8 file of its own, so no damage hides
// another.
struct DamagedV8 : Migration, testing::WithParamInterface<const char*>
{
};

} // namespace

TEST_F(Migration, everythingComesOver)
{
    const QByteArray before = v8Bytes();
    ASSERT_TRUE(convert());
    EXPECT_THAT(log.take(QtWarningMsg), ElementsAre());
    EXPECT_THAT(files(), ElementsAre(V8Name, V9Name));
    EXPECT_EQ(v8Bytes(), before);
    EXPECT_FALSE(QFile::permissions(v9.path()) & (QFile::ReadGroup | QFile::ReadOther));

    const std::unique_ptr<Storage> storage = v9.open();
    EXPECT_TRUE(v9.isIntact());
    // The next id comes from the copied counter; counting on from the highest user id, 2, would
    // give 3.
    EXPECT_EQ(storage->userDao()->nextUserId(), 30);
    EXPECT_THAT(storage->roomDao()->selectAllRooms(),
                ElementsAre(Room::of(1, RoomType::Public, "Lobby", RoomProperties(), 11, 11),
                            Room::of(2, RoomType::Private, "", RoomProperties(), 12, 12)));

    UserProperties blank;
    blank.setEmailAddress("");
    UserProperties named = blank;
    named.m_firstName = "Ann";
    EXPECT_THAT(storage->userDao()->selectAllUsers(),
                ElementsAre(User::of(1, "ann", "h1", UserStatus::Active, true, named, 21, 21),
                            User::of(2, "bob", "h2", UserStatus::Suspended, false, blank, 22, 22)));
    EXPECT_EQ(storage->userPictureDao()->findUserPictureByUserId(2),
              UserPicture::of(2, hex("ff00"), UserPictureProperties(), 31, 31));

    const auto membership = [](qint64 userId, qint64 roomId, auto... flags) {
        return UserToRoomRelation::of(userId, roomId,
                                      UserToRoomRelationProperties::of(flags..., RoomPermissions()));
    };
    EXPECT_THAT(storage->userToRoomRelationDao()->selectAllUserToRoomRelations(),
                ElementsAre(membership(1, 1, true, false, true, false),
                            membership(1, 2, false, false, true, true),
                            membership(2, 1, false, true, false, false)));

    TextMessageProperties blocker;
    blocker.m_priority = TextMessagePriority::Blocker;
    TextMessageProperties bug;
    bug.m_priority = TextMessagePriority::Low;
    bug.m_issueType = IssueType::Bug;
    EXPECT_THAT(storage->textMessageDao()->selectLatestTextMessagesInRoom(1, 0, -1),
                ElementsAre(TextMessage::of(1, 1, 1, 0, TextMessageType::Regular, TextMarkupType::TextPlain,
                                            "", blocker, 41, 42),
                            TextMessage::of(2, 2, 1, 1, TextMessageType::Issue, TextMarkupType::TextMarkdown,
                                            "é", bug, 43, 44)));
    // The 5,000,000,000 does not fit into 32 bits, so it shows that the number is carried over in
    // 64 bits.
    EXPECT_EQ(storage->attachmentDao()->findAttachmentByAttachmentId(7),
              Attachment::of(7, 2, 1, AttachmentState::fromInt(2), "a.png", 5'000'000'000, hex("c0de"),
                             AttachmentProperties::of(true), 51, 51));

    EXPECT_THAT(v9.query("SELECT * FROM ATTACHMENT_DOWNLOAD_TASK"), ElementsAre("7|down|3"));
    // quote() tells NULL from an empty value and a blob from a text, which could look alike as
    // plain strings.
    EXPECT_THAT(v9.query("SELECT quote(FILE_PATH_NAME), STATE FROM ATTACHMENT_UPLOAD_TASK"),
                ElementsAre("NULL|2"));
    EXPECT_THAT(v9.query("SELECT DATA_TYPE, quote(DATA) FROM LOCAL_DATA_ITEM"),
                ElementsAre("1|X'01'", "100|X''"));
    EXPECT_THAT(v9.query("SELECT TYPE, quote(DATA) FROM SERVER_PROPERTY"), ElementsAre("99|X'ABCD'"));
}

TEST_F(Migration, readsTextsThatAreKeptInUtf16)
{
    ASSERT_TRUE(dir.remove(V8Name));
    // SQLite fixes the encoding when it first writes a database, so the old file had to go, and
    // creating and dropping a table writes the new one. The v8 tables are then added to a file
    // that is UTF-16 already.
    changeV8("PRAGMA encoding = 'UTF-16'; CREATE TABLE T (A); DROP TABLE T");
    writeV8Database(dir.filePath(V8Name));
    // Message 1 now holds a text, which SQLite stores as UTF-16, while message 2 stays a blob,
    // whose bytes no encoding touches. Both have to be read correctly from the same column.
    changeV8("UPDATE USER SET USER_NAME = 'zoë' WHERE USER_ID = 1;"
             "UPDATE TEXT_MESSAGE SET CONTENT = 'Grüße' WHERE TEXT_MESSAGE_ID = 1");

    ASSERT_TRUE(convert());
    const std::unique_ptr<Storage> storage = v9.open();
    EXPECT_EQ(storage->userDao()->findUserByUserName("zoë").m_passwordHash, "h1");
    EXPECT_EQ(storage->textMessageDao()->findTextMessageByTextMessageId(1).m_text, "Grüße");
    EXPECT_EQ(storage->textMessageDao()->findTextMessageByTextMessageId(2).m_text, "é") << "a blob";
}

TEST_F(Migration, logsEachStepWithItsDuration)
{
    ASSERT_TRUE(convert());
    const QStringList lines = log.take().replaceInStrings(QRegularExpression("\\d+ ms"), "N ms");
    // Six lines frame the run, four before the tables and two after them, and each of the 11
    // tables adds two, which makes 28.
    ASSERT_EQ(lines.size(), 6 + 2 * 11);
    EXPECT_THAT(lines.first(6), ElementsAre("Start converting database from v8 to v9...",
                                            "  Creating tables...", "  Done creating tables. (N ms)",
                                            "  Converting tables...", "    Converting ID_COUNTER table...",
                                            "    Done converting ID_COUNTER table. (N ms)"));
    EXPECT_THAT(lines.last(2),
                ElementsAre("  Done converting tables. (N ms)", "Done converting database. (N ms)"));
}

TEST_F(Migration, happensOnlyWithAV8FileAndWithoutAV9File)
{
    addUser(v9.open().get(), "newer");
    EXPECT_TRUE(convert());
    EXPECT_THAT(v9.query("SELECT USER_NAME FROM USER"), ElementsAre("newer"));

    ASSERT_TRUE(dir.remove(V8Name) && dir.remove(V9Name));
    EXPECT_TRUE(convert());
    // Having nothing to convert counts as success, even if the folder itself is missing.
    EXPECT_TRUE(V8ToV9DatabaseConvertor::tryToConvertIfNotExists(dir.filePath("missing")));
    EXPECT_THAT(files(), ElementsAre());
    EXPECT_THAT(log.take(), ElementsAre());
}

TEST_F(Migration, afterAKillTheNextStartConvertsAgain)
{
    // So large that a part of it is in the file before the commit.
    changeV8("UPDATE USER_PICTURE SET USER_PICTURE_DATA = zeroblob(8000000)");
    // Runs in the child process of EXPECT_EXIT, so neither the handler nor the kill reaches the
    // test itself. SIGKILL runs no destructors, so nothing is rolled back or tidied up.
    const auto convertAndDie = [&] {
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) {
            if (text.contains("Converting ATTACHMENT table"))
                std::raise(SIGKILL);
        });
        convert();
    };
    EXPECT_EXIT(convertAndDie(), testing::KilledBySignal(SIGKILL), "");
    EXPECT_GT(files().size(), 1);
    // With this name in place the next start would take the partial file for a finished one and
    // skip the conversion.
    EXPECT_FALSE(dir.exists(V9Name));

    ASSERT_TRUE(convert());
    EXPECT_THAT(files(), ElementsAre(V8Name, V9Name));
    EXPECT_THAT(v9.query("SELECT length(IMAGE_DATA) FROM USER_PICTURE"), ElementsAre("8000000"));
    EXPECT_TRUE(v9.isIntact());
}

TEST_F(Migration, whatAKilledOneHasLeftGoesAtAnyStart)
{
    const auto leaveFiles = [&] {
        for (const char* suffix : {".unfinished-123", ".unfinished-123-journal"})
            ASSERT_TRUE(QFile(v9.path() + suffix).open(QFile::WriteOnly));
    };
    leaveFiles();
    ASSERT_TRUE(dir.remove(V8Name));
    EXPECT_TRUE(convert());
    EXPECT_THAT(files(), ElementsAre());

    // The journal of a v9 file that is there belongs to it.
    for (const char* suffix : {"", "-journal"})
        ASSERT_TRUE(QFile(v9.path() + suffix).open(QFile::WriteOnly));
    leaveFiles();
    EXPECT_TRUE(convert());
    EXPECT_THAT(files(), ElementsAre(V9Name, V9Name + QString("-journal")));
}

TEST_F(Migration, theJournalOfADeletedV9FileIsNotPlayedIntoTheNewOne)
{
    const auto writeAndDie = [&] {
        const std::unique_ptr<Storage> storage = v9.open();
        const User user = addUser(storage.get(), "deleted");
        storage->commit();
        // This write stays uncommitted and is large enough to reach the file early, so the kill
        // leaves a journal with which SQLite would roll the file back.
        addMessage(storage.get(), user, addRoom(storage.get()), QString(8'000'000, 'x'));
        std::raise(SIGKILL);
    };
    EXPECT_EXIT(writeAndDie(), testing::KilledBySignal(SIGKILL), "");
    ASSERT_TRUE(dir.exists(V9Name + QString("-journal")) && dir.remove(V9Name));

    // SQLite would apply the leftover journal to whatever file bears the v9 name, so the
    // conversion has to get rid of it first.
    ASSERT_TRUE(convert());
    EXPECT_THAT(files(), ElementsAre(V8Name, V9Name));
    EXPECT_THAT(v9.query("SELECT USER_NAME FROM USER ORDER BY USER_ID"), ElementsAre("ann", "bob"));
    EXPECT_TRUE(v9.isIntact());
}

TEST_F(Migration, aV9FileThatAppearsMeanwhileIsKept)
{
    const TemporaryDatabase other;
    addUser(other.open().get(), "newer");

    // Qt takes a plain function pointer as handler, so that lambda cannot capture anything. A
    // static variable can be used without a capture.
    static std::function<void()> finishFirst;
    finishFirst = [&] { QFile::copy(other.path(), v9.path()); };
    const QtMessageHandler previous =
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) {
            if (text.contains("Converting ATTACHMENT table"))
                finishFirst();
        });
    // Coming second is a success too: a v9 file is there, and it must not be overwritten.
    EXPECT_TRUE(convert());
    qInstallMessageHandler(previous);

    EXPECT_THAT(files(), ElementsAre(V8Name, V9Name));
    EXPECT_THAT(v9.query("SELECT USER_NAME FROM USER"), ElementsAre("newer"));
}

TEST_F(Migration, aFullDiskLeavesNoFile)
{
    {
        // The block ends the shortage before the second try, which shows that the failed one has
        // left nothing in the way.
        const FullDisk fullDisk;
        expectFailure();
    }
    EXPECT_TRUE(convert());
    EXPECT_TRUE(v9.isIntact());
}

TEST_F(Migration, aTruncatedFileLeavesNoFile)
{
    ASSERT_TRUE(QFile::resize(dir.filePath(V8Name), v8Bytes().size() / 2));
    expectFailure();
}

TEST_P(DamagedV8, leavesNoFile)
{
    changeV8(GetParam());
    expectFailure();
}

// The first two break constraints when rows are written to v9; the last two take away a column and
// a table that have to be read from v8.
INSTANTIATE_TEST_SUITE_P(, DamagedV8,
                         testing::Values("INSERT INTO USER_TO_ROOM_RELATION VALUES (9, 1, 0)",
                                         "UPDATE USER SET USER_NAME = 'ann'",
                                         "ALTER TABLE ATTACHMENT RENAME FILE_METADATA TO OTHER",
                                         "DROP TABLE ATTACHMENT_DOWNLOAD_TASK"));
