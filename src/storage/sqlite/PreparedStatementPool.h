// Compiles each fixed statement once and finds it again by the address of its text.
#pragma once

#include "storage/sqlite/SQLiteStatement.h"

#include <unordered_map>

// An SQL text that stands in the source. One that is built at run time does not compile as this, so its
// address lasts, and nothing from outside can be in it.
struct SqlLiteral
{
    consteval SqlLiteral(const char* text) : m_text(text) {}

    const char* m_text;
};

class PreparedStatementPool
{
public:
    explicit PreparedStatementPool(SQLiteDatabase* database) : m_database(database) {}

    SQLiteStatement* preparedStatement(SqlLiteral sql);

private:
    SQLiteDatabase* m_database;
    std::unordered_map<const char*, SQLiteStatement> m_statements;
};
