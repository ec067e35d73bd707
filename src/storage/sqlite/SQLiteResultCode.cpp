/*
 * Sorts SQLite's codes into success and failure, and turns a failure into an exception that names
 * the calling function and line.
 */
#include "storage/sqlite/SQLiteResultCode.h"

#include "common/DataLayerException.h"

#include <sqlite3.h>

bool SQLiteResultCode::isError() const
{
    // SQLITE_ROW and SQLITE_DONE are how a step reports success.
    return m_code != SQLITE_OK && m_code != SQLITE_ROW && m_code != SQLITE_DONE;
}

QString SQLiteResultCode::errorString() const
{
    return isError() ? QString::fromUtf8(sqlite3_errstr(m_code)) : QString();
}

void SQLiteResultCode::throwIfError(const QString& subject, std::source_location caller) const
{
    if (isError())
        throwDataLayerException(subject.isEmpty() ? errorString() : errorString() + "; " + subject, caller);
}

void throwDataLayerException(const QString& message, std::source_location caller)
{
    throw DataLayerException(QString(caller.function_name()) + ':' + QString::number(caller.line()), message);
}
