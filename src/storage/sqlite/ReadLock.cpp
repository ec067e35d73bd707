/*
 * Holds the lock by leaving a query unfinished: beforeQuery starts it, and the end of the
 * outermost readUnderOneLock resets it.
 */
#include "storage/sqlite/ReadLock.h"

#include "storage/sqlite/PreparedStatementPool.h"
#include "storage/sqlite/SQLiteDatabase.h"

#include <QScopeGuard>

void ReadLock::readUnderOneLock(const std::function<void()>& read)
{
    if (m_isWanted)
        return read();

    m_isWanted = true;
    const auto release = qScopeGuard([this] {
        m_isWanted = false;
        m_keeper.reset();
    });
    read();
}

void ReadLock::beforeQuery()
{
    // A transaction keeps its own lock between queries.
    if (!m_isWanted || m_keeper || m_database->isInTransaction())
        return;
    m_keeper.emplace(m_statements->preparedStatement("SELECT 1 FROM sqlite_master"));
    std::ignore = m_keeper->nextRow();
}
