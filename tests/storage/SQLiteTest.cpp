/*
 * Exercises the layer over SQLite: binding and reading values, error texts, pooled statements and
 * a setting that has to be restored. The wrapper keeps its own position: each bind() fills the
 * next parameter and each read takes the next column, so the calls must follow the order in the
 * SQL. nextRow() has to come before the reads of a row.
 */
#include "StorageFixture.h"

#include "storage/sqlite/PreparedStatementPool.h"
#include "storage/sqlite/SQLiteDatabase.h"
#include "storage/sqlite/SQLiteStatementWrapper.h"

using testing::ElementsAre;

namespace {

struct SQLite : testing::Test
{
    TemporaryDatabase file;
    // Declared after the file so that the connection is closed before the file object is
    // destroyed.
    SQLiteDatabase database{file.path()};
};

} // namespace

TEST_F(SQLite, valuesComeBackAsTheyWereBound)
{
    // Two byte order marks that a decoder might swallow, a character that needs a surrogate pair,
    // and a zero that would end a C string.
    const QString text = QString(2, QChar(0xfeff)) + "ü😀" + QChar(0) + "end";
    const QByteArray bytes = hex("00 ff 00");

    for (const char* encoding : {"UTF-8", "UTF-16le", "UTF-16be"}) {
        SCOPED_TRACE(encoding);
        TemporaryDatabase fileOfItsOwn;
        // The encoding can be set only while a database is still empty, so each encoding needs a
        // new file.
        SQLiteDatabase database(fileOfItsOwn.path());
        database.exec(
            QString("PRAGMA encoding = '%1'; CREATE TABLE T (A, B, C, D TEXT, E TEXT)").arg(encoding));
        SQLiteStatementWrapper insert("INSERT INTO T VALUES (?, ?, ?, ?, ?)", &database);
        insert.bind(true);
        insert.bind(qint32(-7));
        insert.bind(std::numeric_limits<qint64>::min());
        insert.bind(text);
        insert.bind(bytes);
        insert.exec();

        SQLiteStatementWrapper query("SELECT * FROM T", &database);
        ASSERT_TRUE(query.nextRow());
        EXPECT_TRUE(query.nextBool());
        EXPECT_EQ(query.nextInt32(), -7);
        EXPECT_EQ(query.nextInt64(), std::numeric_limits<qint64>::min());
        EXPECT_EQ(query.nextString(), text);
        EXPECT_EQ(query.nextByteArray(), bytes);
    }
}

TEST_F(SQLite, nullValuesAreBoundAsEmptyOnes)
{
    // A bound NULL would come out of quote() as NULL and make the whole concatenation NULL.
    SQLiteStatementWrapper query("SELECT quote(?) || quote(?)", &database);
    query.bind(QString());
    query.bind(QByteArray());
    ASSERT_TRUE(query.nextRow());
    EXPECT_EQ(query.nextString(), "''X''");
}

TEST_F(SQLite, whatIsNotThereReadsAsNothing)
{
    SQLiteStatementWrapper query("SELECT NULL, NULL, NULL, '', x''", &database);
    // The second pass reads after the last row and has to give the same results as the row of
    // NULLs and empty values.
    for (const bool hasRow : {true, false}) {
        ASSERT_EQ(query.nextRow(), hasRow);
        EXPECT_EQ(query.nextInt64(), 0);
        EXPECT_TRUE(query.nextString().isNull());
        EXPECT_TRUE(query.nextByteArray().isNull());
        EXPECT_TRUE(query.nextString().isNull());
        EXPECT_TRUE(query.nextByteArray().isNull());
    }
}

TEST_F(SQLite, aFailureSaysWhatFailed)
{
    EXPECT_EQ(failureOf([] { SQLiteDatabase("/no/such/folder.db"); }),
              "unable to open database file; /no/such/folder.db");
    EXPECT_EQ(failureOf([&] { database.exec("NONSENSE"); }), "SQL logic error; NONSENSE");
    EXPECT_EQ(failureOf([&] { SQLiteStatement("NONSENSE", &database); }), "SQL logic error; NONSENSE");
    EXPECT_EQ(failureOf([&] { SQLiteStatement("-- nothing", &database); }),
              "sqlStatement == nullptr; -- nothing");
    // exec() refuses a statement that returns a row. The text is empty, but something was thrown,
    // or else failureOf() would return "no failure".
    EXPECT_EQ(failureOf([&] { SQLiteStatement("SELECT 1", &database).exec(); }), "");
    EXPECT_EQ(failureOf([&] { SQLiteStatement("SELECT 1", &database).bind(1, 1); }),
              "column index out of range");
}

TEST_F(SQLite, aFailureSaysWhereItHappened)
{
    try {
        database.exec("NONSENSE");
        FAIL();
    } catch (const DataLayerException& exception) {
        EXPECT_THAT(exception.toString().toStdString(), testing::HasSubstr("at void SQLiteDatabase::exec("));
    }
}

TEST_F(SQLite, aPooledStatementIsCompiledOnceAndOutlivesAFailedStep)
{
    database.exec("CREATE TABLE T (A UNIQUE); INSERT INTO T VALUES (1)");
    PreparedStatementPool pool(&database);
    const SqlLiteral sql = "INSERT INTO T VALUES (?)";
    const auto insert = [&](qint32 value) {
        SQLiteStatementWrapper statement(pool.preparedStatement(sql));
        statement.bind(value);
        statement.exec();
    };

    const SQLiteStatement* statement = pool.preparedStatement(sql);
    // The value 1 is in the UNIQUE column already. The same compiled statement must accept 2 right
    // afterwards, so the failed step may not leave it unusable.
    EXPECT_THROW(insert(1), DataLayerException);
    insert(2);
    EXPECT_EQ(pool.preparedStatement(sql), statement);
    EXPECT_THAT(file.query("SELECT A FROM T"), ElementsAre("1", "2"));
}

TEST_F(SQLite, wipesAgainAfterADeletionWithoutEvenIfThatFails)
{
    const auto wiping = [&] {
        SQLiteStatementWrapper query("PRAGMA secure_delete", &database);
        return query.nextRow() && query.nextInt32() == 1;
    };
    // The later comparison is with this value, whichever it is. The exception from the missing
    // table must not skip putting it back.
    const bool before = wiping();
    const auto fail = [&] {
        EXPECT_FALSE(wiping());
        database.exec("DELETE FROM NOTHING_LIKE_IT");
    };
    EXPECT_THROW(database.withoutWiping(fail), DataLayerException);
    EXPECT_EQ(wiping(), before);
}
