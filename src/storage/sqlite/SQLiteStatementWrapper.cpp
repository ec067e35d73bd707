/*
 * Walks through parameters and columns with two counters, so the order of the calls decides what
 * they mean.
 */
#include "storage/sqlite/SQLiteStatementWrapper.h"

#include "common/Utf8.h"

SQLiteStatementWrapper::SQLiteStatementWrapper(const QString& sql, SQLiteDatabase* database)
    : m_ownStatement(std::in_place, sql, database),
      m_statement(&*m_ownStatement)
{
}

void SQLiteStatementWrapper::bindNextColumnsOf(SQLiteStatementWrapper& source, int count)
{
    // With a count of 3 both counters move on by 3, and later binds and reads continue from there.
    for (int i = 0; i < count; ++i)
        m_statement->bindColumnOf(m_nextParameter++, *source.m_statement, source.m_nextColumn++);
}

bool SQLiteStatementWrapper::nextRow()
{
    m_nextColumn = 0;
    return m_statement->nextRow();
}

QString SQLiteStatementWrapper::nextString()
{
    const QByteArrayView bytes = nextBytesInPlace();
    return bytes.isEmpty() ? QString() : fromUtf8Exactly(bytes);
}
