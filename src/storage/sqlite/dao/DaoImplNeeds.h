// What the DAOs of one storage share.
#pragma once

#include "storage/sqlite/PreparedStatementPool.h"
#include "storage/sqlite/ReadLock.h"
#include "storage/sqlite/SQLiteDatabase.h"
#include "storage/sqlite/TransactionAutomator.h"

namespace storage_impl {

// Destroyed from the bottom up: commit, finalize the statements, close.
struct DaoImplNeeds
{
    explicit DaoImplNeeds(const QString& databaseFilePathName) : m_database(databaseFilePathName) {}

    SQLiteDatabase m_database;
    PreparedStatementPool m_pool{&m_database};
    ReadLock m_readLock{&m_database, &m_pool};
    TransactionAutomator m_transaction{&m_database, &m_readLock};
};

} // namespace storage_impl
