/*
 * Lists the tables of the schema and creates them from that list, all with their indexes or a
 * single one without. Both ways share one CREATE TABLE statement, so a table gets the same columns
 * either way. IF NOT EXISTS goes by the name alone: a table that is already in the file keeps its
 * columns, even where its definition here has changed.
 */
#include "storage/sqlite/Schema.h"

#include "storage/sqlite/SQLiteDatabase.h"

#include <vector>

namespace {

// One entry of the list below. Its texts go into the SQL as they stand, since SQLite takes no
// bound parameters for names or column definitions.
struct Table
{
    const char* name;
    // What stands between the parentheses of CREATE TABLE: the columns first, then keys that
    // concern the whole table.
    const char* definition;
    // For USER, the columns USER_NAME and IS_ADMIN become the indexes IDX_USER_USER_NAME and
    // IDX_USER_IS_ADMIN. An entry that leaves this out gets no index from here.
    std::vector<const char*> indexedColumns = {}; // one index each
};

// Rows are written and read by position: the columns of a table are the fields of its entity, in their order.
// clang-format off
const Table tables[] = {
    {"ID_COUNTER",
     "ENTITY_TYPE INTEGER PRIMARY KEY, "
     "NEXT_ENTITY_ID INTEGER"},

    {"USER",
     "USER_ID INTEGER PRIMARY KEY, "
     "USER_NAME TEXT UNIQUE NOT NULL, "
     "PASSWORD_HASH TEXT NOT NULL, "
     "ACCOUNT_STATUS INTEGER NOT NULL, "
     "IS_ADMIN INTEGER NOT NULL, "
     "PROPERTIES BLOB, "
     "CREATED_UTC_MILLIS INTEGER NOT NULL, "
     "LAST_MODIFIED_UTC_MILLIS INTEGER NOT NULL",
     {"USER_NAME", "IS_ADMIN"}},

    {"USER_PICTURE",
     "USER_ID INTEGER PRIMARY KEY, "
     "IMAGE_DATA BLOB, "
     "PROPERTIES BLOB, "
     "CREATED_UTC_MILLIS INTEGER NOT NULL, "
     "LAST_MODIFIED_UTC_MILLIS INTEGER NOT NULL, "
     "FOREIGN KEY (USER_ID) REFERENCES USER (USER_ID)"},

    {"ROOM",
     "ROOM_ID INTEGER PRIMARY KEY, "
     "ROOM_TYPE INTEGER NOT NULL, "
     "ROOM_NAME TEXT, "
     "PROPERTIES BLOB, "
     "CREATED_UTC_MILLIS INTEGER NOT NULL, "
     "LAST_MODIFIED_UTC_MILLIS INTEGER NOT NULL"},

    {"ROOM_PICTURE",
     "ROOM_ID INTEGER PRIMARY KEY, "
     "IMAGE_DATA BLOB, "
     "PROPERTIES BLOB, "
     "CREATED_UTC_MILLIS INTEGER NOT NULL, "
     "LAST_MODIFIED_UTC_MILLIS INTEGER NOT NULL, "
     "FOREIGN KEY (ROOM_ID) REFERENCES ROOM (ROOM_ID)"},

    {"USER_TO_ROOM_RELATION",
     "USER_ID INTEGER NOT NULL, "
     "ROOM_ID INTEGER NOT NULL, "
     "PROPERTIES BLOB, "
     "PRIMARY KEY (USER_ID, ROOM_ID), "
     "FOREIGN KEY (USER_ID) REFERENCES USER (USER_ID), "
     "FOREIGN KEY (ROOM_ID) REFERENCES ROOM (ROOM_ID)",
     {"USER_ID", "ROOM_ID"}},

    {"TEXT_MESSAGE",
     "TEXT_MESSAGE_ID INTEGER PRIMARY KEY, "
     "USER_ID INTEGER NOT NULL, "
     "ROOM_ID INTEGER NOT NULL, "
     "PARENT_TEXT_MESSAGE_ID INTEGER NOT NULL, "
     "TEXT_MESSAGE_TYPE INTEGER NOT NULL, "
     "TEXT_MARKUP_TYPE INTEGER NOT NULL, "
     "TEXT_MESSAGE_TEXT TEXT, "
     "PROPERTIES BLOB, "
     "CREATED_UTC_MILLIS INTEGER NOT NULL, "
     "LAST_MODIFIED_UTC_MILLIS INTEGER NOT NULL, "
     "FOREIGN KEY (USER_ID) REFERENCES USER (USER_ID), "
     "FOREIGN KEY (ROOM_ID) REFERENCES ROOM (ROOM_ID)",
     {"USER_ID", "ROOM_ID"}},

    {"ATTACHMENT",
     "ATTACHMENT_ID INTEGER PRIMARY KEY, "
     "TEXT_MESSAGE_ID INTEGER NOT NULL, "
     "ROOM_ID INTEGER NOT NULL, "
     "ATTACHMENT_STATE INTEGER NOT NULL, "
     "FILE_NAME TEXT, "
     "FILE_SIZE INTEGER NOT NULL, "
     "FILE_CHECKSUM BLOB, "
     "PROPERTIES BLOB, "
     "CREATED_UTC_MILLIS INTEGER NOT NULL, "
     "LAST_MODIFIED_UTC_MILLIS INTEGER NOT NULL, "
     "FOREIGN KEY (TEXT_MESSAGE_ID) REFERENCES TEXT_MESSAGE (TEXT_MESSAGE_ID), "
     "FOREIGN KEY (ROOM_ID) REFERENCES ROOM (ROOM_ID)",
     {"TEXT_MESSAGE_ID", "ROOM_ID"}},

    {"ATTACHMENT_UPLOAD_TASK",
     "ATTACHMENT_ID INTEGER PRIMARY KEY, "
     "FILE_PATH_NAME TEXT, "
     "STATE INTEGER NOT NULL, "
     "FOREIGN KEY (ATTACHMENT_ID) REFERENCES ATTACHMENT (ATTACHMENT_ID)"},

    {"ATTACHMENT_DOWNLOAD_TASK",
     "ATTACHMENT_ID INTEGER PRIMARY KEY, "
     "FILE_PATH_NAME TEXT, "
     "STATE INTEGER NOT NULL, "
     "FOREIGN KEY (ATTACHMENT_ID) REFERENCES ATTACHMENT (ATTACHMENT_ID)"},

    {"LOCAL_DATA_ITEM",
     "LOCAL_DATA_ITEM_ID INTEGER PRIMARY KEY, "
     "DATA_TYPE INTEGER NOT NULL, "
     "DATA BLOB",
     {"DATA_TYPE"}},

    {"SERVER_PROPERTY",
     "TYPE INTEGER PRIMARY KEY, "
     "DATA BLOB"},

    {"USER_SESSION_SNAPSHOT",
     "USER_SESSION_ID TEXT PRIMARY KEY, "
     "USER_ID INTEGER NOT NULL, "
     "PROPERTIES BLOB NOT NULL, "
     "LAST_ACCESSED_BY_CLIENT_UTC_MILLIS INTEGER NOT NULL, "
     "FOREIGN KEY (USER_ID) REFERENCES USER (USER_ID)"},
};
// clang-format on

void create(SQLiteDatabase* database, const Table& table)
{
    // Both texts are filled in at once, so a % in a definition would not be taken for another
    // place to fill.
    database->exec(QString("CREATE TABLE IF NOT EXISTS %1 (%2)").arg(table.name, table.definition));
}

} // namespace

void Schema::createIfMissing(SQLiteDatabase* database)
{
    // SQLite does not nest transactions, so the caller must not have one open. The statements
    // share a single commit in place of one each, and another program sees either all of the
    // additions or none.
    database->exec("BEGIN TRANSACTION");
    for (const Table& table : tables) {
        create(database, table);
        // An index needs its table, so these follow the table's creation.
        for (const char* column : table.indexedColumns)
            database->exec(QString("CREATE INDEX IF NOT EXISTS IDX_%1_%2 ON %1(%2)").arg(table.name, column));
    }
    database->exec("COMMIT");
}

// Begins no transaction, so it also works within one that the caller has open.
void Schema::createTable(SQLiteDatabase* database, const QString& tableName)
{
    // The name has to match in case, too. One that is not in the list creates nothing and raises
    // no error.
    for (const Table& table : tables) {
        if (tableName == table.name)
            create(database, table);
    }
}
