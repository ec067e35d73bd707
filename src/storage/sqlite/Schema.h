// Schema v9: the thirteen tables and their indexes, for the storage and for the migration.
#pragma once

#include <QString>

class SQLiteDatabase;

namespace Schema {

inline constexpr char DatabaseFileName[] = "tarnel_server_database_v9.db";

// Adds the tables and indexes that the file lacks.
void createIfMissing(SQLiteDatabase* database);

// One table, without its indexes: they are built faster after the rows.
void createTable(SQLiteDatabase* database, const QString& tableName);

} // namespace Schema
