#include "storage/sqlite/SQLiteDatabase.h"

#include "storage/sqlite/SQLiteResultCode.h"

#include <QDebug>
#include <QFile>
#include <QScopeGuard>

#include <sqlite3.h>

namespace {

constexpr int OpenFlags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_FULLMUTEX
                          | SQLITE_OPEN_PRIVATECACHE | SQLITE_OPEN_EXRESCODE;

constexpr int LockPollMs = 5;
constexpr int LockWarningAfterMs = 500;

// The file holds password hashes, keys and session ids, and SQLite would make it readable for everybody.
// Journals inherit its rights. A failure is left for SQLite to meet and to report.
void createPrivatelyIfMissing(const QString& path)
{
    QFile(path).open(QFile::WriteOnly | QFile::NewOnly, QFile::ReadOwner | QFile::WriteOwner);
}

// Giving up would lose a write to something as harmless as a backup. But the whole server stands still
// meanwhile, and its operator must be able to see why.
int waitForLock(void* connection, int attempts)
{
    if (attempts == LockWarningAfterMs / LockPollMs) {
        qWarning() << "Waiting for another program to unlock the database:"
                   << sqlite3_db_filename(static_cast<sqlite3*>(connection), "main");
    }
    sqlite3_sleep(LockPollMs);
    return true;
}

} // namespace

SQLiteDatabase::SQLiteDatabase(const QString& databaseFilePathName)
{
    createPrivatelyIfMissing(databaseFilePathName);

    sqlite3* connection = nullptr;
    const SQLiteResultCode result(
        sqlite3_open_v2(qUtf8Printable(databaseFilePathName), &connection, OpenFlags, nullptr));
    m_sqliteConnection.reset(connection); // a failed open leaves one to close, too
    result.throwIfError(databaseFilePathName);

    SQLiteResultCode(sqlite3_busy_handler(connection, waitForLock, connection)).throwIfError();
}

void SQLiteDatabase::exec(const QString& sql)
{
    SQLiteResultCode(sqlite3_exec(m_sqliteConnection.get(), qUtf8Printable(sql), nullptr, nullptr, nullptr))
        .throwIfError(sql);
}

sqlite3_stmt* SQLiteDatabase::prepareStmt(const QString& sql)
{
    const QByteArray text = sql.toUtf8();
    sqlite3_stmt* statement = nullptr;
    SQLiteResultCode(sqlite3_prepare_v3(m_sqliteConnection.get(), text.constData(), int(text.size()),
                                        SQLITE_PREPARE_PERSISTENT, &statement, nullptr))
        .throwIfError(sql);
    if (!statement)
        throwDataLayerException("sqlStatement == nullptr; " + sql);
    return statement;
}

void SQLiteDatabase::withoutWiping(const std::function<void()>& deleteRows)
{
    if (!sqlite3_compileoption_used("SECURE_DELETE"))
        return deleteRows();

    exec("PRAGMA secure_delete = FAST");
    const auto wipeAgain = qScopeGuard([this] {
        sqlite3_exec(m_sqliteConnection.get(), "PRAGMA secure_delete = ON", nullptr, nullptr, nullptr);
    });
    deleteRows();
}

qint64 SQLiteDatabase::changedRowCount() const
{
    return sqlite3_changes(m_sqliteConnection.get());
}

QString SQLiteDatabase::lastErrorMessage() const
{
    sqlite3* connection = m_sqliteConnection.get();
    return SQLiteResultCode(sqlite3_errcode(connection)).isError() ? sqlite3_errmsg(connection) : QString();
}

bool SQLiteDatabase::isReadOnly() const
{
    return sqlite3_db_readonly(m_sqliteConnection.get(), "main") == 1;
}

bool SQLiteDatabase::isInTransaction() const
{
    return !sqlite3_get_autocommit(m_sqliteConnection.get());
}

void SQLiteDatabase::Close::operator()(sqlite3* connection) const
{
    const SQLiteResultCode result(sqlite3_close(connection));
    if (result.isError())
        qCritical() << result.errorString();
}
