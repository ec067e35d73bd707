#include "storage/sqlite/TransactionAutomator.h"

#include "common/DataLayerException.h"
#include "storage/sqlite/SQLiteDatabase.h"

#include <QDebug>
#include <QThread>

namespace {

constexpr int CommitRetryMs = 1000;

} // namespace

TransactionAutomator::~TransactionAutomator()
{
    try {
        commitTransaction();
    } catch (const DataLayerException& exception) {
        qCritical().noquote() << exception.toString();
    }
}

void TransactionAutomator::ensureTransaction()
{
    Q_ASSERT(QThread::currentThread() == thread());
    if (m_database->isInTransaction())
        return;
    m_database->exec("BEGIN TRANSACTION");
    m_commitTimer.start(0, this);
}

void TransactionAutomator::commitTransaction()
{
    m_commitTimer.stop();
    if (!m_database->isInTransaction())
        return;
    try {
        m_database->exec("COMMIT");
    } catch (const DataLayerException&) {
        // Where SQLite has kept the writes, they must not wait for a commit that nobody would ask for.
        if (m_database->isInTransaction())
            m_commitTimer.start(CommitRetryMs, this);
        throw;
    }
}

void TransactionAutomator::writeAllOrNothing(const std::function<void()>& write)
{
    ensureTransaction();
    m_database->exec("SAVEPOINT all_or_nothing");
    try {
        write();
        m_database->exec("RELEASE all_or_nothing");
    } catch (...) {
        undoWrites();
        throw;
    }
}

void TransactionAutomator::undoWrites()
{
    try {
        m_database->exec("ROLLBACK TO all_or_nothing; RELEASE all_or_nothing");
    } catch (const DataLayerException&) {
        // SQLite has dropped the savepoint with its transaction. One that was begun since holds the rest.
        if (m_database->isInTransaction())
            m_database->exec("ROLLBACK");
    }
}

void TransactionAutomator::timerEvent(QTimerEvent*)
{
    commitTransaction();
}
