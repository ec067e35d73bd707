/*
 * Hands out pooled statements, whose addresses survive later insertions into the map.
 */
#include "storage/sqlite/PreparedStatementPool.h"

SQLiteStatement* PreparedStatementPool::preparedStatement(SqlLiteral sql)
{
    return &m_statements.try_emplace(sql.m_text, sql.m_text, m_database).first->second;
}
