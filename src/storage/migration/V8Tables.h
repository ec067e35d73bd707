// What becomes of each table of schema v8.
#pragma once

#include <span>

class SQLiteStatementWrapper;

struct V8Table
{
    const char* name; // the same in both schemas
    const char* columns;

    // Reads the columns and binds those of the v9 table. Without a function they are the v9 columns already.
    void (*convertRow)(SQLiteStatementWrapper& from, SQLiteStatementWrapper& to) = nullptr;

    const char* condition = "TRUE";
    int keyColumnCount = 1; // of the first columns, which tell one row from another
};

// Each comes after the tables that it refers to.
std::span<const V8Table> v8Tables();
