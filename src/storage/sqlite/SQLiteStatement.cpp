/*
 * Steps, binds and reads one compiled statement, and turns failures of stepping and binding into
 * exceptions. A run binds the parameters, steps with exec or nextRow, reads the columns of the
 * current row and ends with reset. SQLite refuses to bind to a statement that was stepped and not
 * reset, so the reset has to come before the next binding.
 */
#include "storage/sqlite/SQLiteStatement.h"

#include "storage/sqlite/SQLiteDatabase.h"
#include "storage/sqlite/SQLiteResultCode.h"

#include <sqlite3.h>

// sqlite3_reset and sqlite3_finalize only repeat the error of the last step, which that step has thrown.

SQLiteStatement::SQLiteStatement(const QString& sql, SQLiteDatabase* database)
    : m_statement(database->prepareStmt(sql))
{
}

SQLiteStatement::~SQLiteStatement()
{
    sqlite3_finalize(m_statement);
}

void SQLiteStatement::reset() noexcept
{
    sqlite3_reset(m_statement);
}

void SQLiteStatement::exec()
{
    const int code = sqlite3_step(m_statement);
    // SQLITE_ROW is no error to SQLiteResultCode, so the code is compared with SQLITE_DONE itself.
    if (code != SQLITE_DONE)
        throwDataLayerException(SQLiteResultCode(code).errorString());
}

bool SQLiteStatement::nextRow()
{
    const int code = sqlite3_step(m_statement);
    SQLiteResultCode(code).throwIfError();
    // SQLITE_DONE ends the rows; errors have been thrown by now.
    return code == SQLITE_ROW;
}

void SQLiteStatement::bind(int index, bool value)
{
    SQLiteResultCode(sqlite3_bind_int(m_statement, index, value)).throwIfError();
}

void SQLiteStatement::bind(int index, qint32 value)
{
    SQLiteResultCode(sqlite3_bind_int(m_statement, index, value)).throwIfError();
}

void SQLiteStatement::bind(int index, qint64 value)
{
    SQLiteResultCode(sqlite3_bind_int64(m_statement, index, value)).throwIfError();
}

void SQLiteStatement::bind(int index, const QString& value)
{
    // This UTF-8 copy dies with the call, so SQLITE_TRANSIENT makes SQLite take its own.
    const QByteArray text = value.toUtf8();
    SQLiteResultCode(
        sqlite3_bind_text64(m_statement, index, text.constData(), text.size(), SQLITE_TRANSIENT, SQLITE_UTF8))
        .throwIfError();
}

void SQLiteStatement::bind(int index, const QByteArray& value)
{
    SQLiteResultCode(
        sqlite3_bind_blob64(m_statement, index, value.constData(), value.size(), SQLITE_TRANSIENT))
        .throwIfError();
}

void SQLiteStatement::bindColumnOf(int index, const SQLiteStatement& source, int column)
{
    SQLiteResultCode(sqlite3_bind_value(m_statement, index, sqlite3_column_value(source.m_statement, column)))
        .throwIfError();
}

int SQLiteStatement::columnCount() const
{
    return sqlite3_column_count(m_statement);
}

qint64 SQLiteStatement::int64At(int column) const
{
    return sqlite3_column_int64(m_statement, column);
}

// The file may have been made to keep its texts in UTF-16, whose bytes are of no use here.
QByteArrayView SQLiteStatement::bytesAt(int column) const
{
    const void* bytes = sqlite3_column_type(m_statement, column) == SQLITE_TEXT
                            ? sqlite3_column_text(m_statement, column)
                            : sqlite3_column_blob(m_statement, column);
    // The length is asked for after the pointer, since sqlite3_column_text may convert the value
    // and so change its size. A NULL and an empty blob both give a null pointer.
    return bytes ? QByteArrayView(static_cast<const char*>(bytes), sqlite3_column_bytes(m_statement, column))
                 : QByteArrayView();
}
