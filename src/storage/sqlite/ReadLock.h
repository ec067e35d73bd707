// Keeps the lock on the file from one query to the next. By itself every query locks the file, looks for a
// journal and asks whether another program has written meanwhile: several times the work of a short query.
#pragma once

#include "storage/sqlite/SQLiteStatementWrapper.h"

#include <functional>

class PreparedStatementPool;

class ReadLock
{
public:
    ReadLock(SQLiteDatabase* database, PreparedStatementPool* statements)
        : m_database(database),
          m_statements(statements)
    {
    }

    // The first query in the function takes the lock, and its end releases it. Calls may nest.
    void readUnderOneLock(const std::function<void()>& read);

    void beforeQuery();

    // Releases the lock. A connection that holds it gets an error in place of a wait when it wants to write
    // and another program has the file, since the two could wait for each other.
    void beforeWrite() { m_keeper.reset(); }

private:
    SQLiteDatabase* const m_database;
    PreparedStatementPool* const m_statements;
    bool m_isWanted = false;
    std::optional<SQLiteStatementWrapper> m_keeper; // a query that is not finished, and so keeps its lock
};
