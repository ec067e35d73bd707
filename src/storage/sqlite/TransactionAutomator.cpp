#include "storage/sqlite/TransactionAutomator.h"

#include "common/DataLayerException.h"
#include "storage/sqlite/ReadLock.h"
#include "storage/sqlite/SQLiteDatabase.h"

#include <QDebug>
#include <QThread>

TransactionAutomator::~TransactionAutomator()
{
    try {
        if (m_queue.isTransactionOpen())
            commitOrRollBack();
    } catch (const DataLayerException& exception) {
        qCritical().noquote() << exception.toString();
    }
}

void TransactionAutomator::ensureTransaction()
{
    Q_ASSERT(QThread::currentThread() == thread());
    if (m_database->isInTransaction())
        return;
    if (m_queue.isTransactionOpen())
        rollBack(); // as SQLite itself has done
    m_readLock->beforeWrite();
    m_database->exec("BEGIN IMMEDIATE");
    m_queue.onTransactionBegun();
    m_commitTimer.start(0, this);
}

void TransactionAutomator::commitTransaction()
{
    m_commitTimer.stop();
    if (!m_queue.isTransactionOpen())
        return;
    try {
        commitOrRollBack();
    } catch (const DataLayerException&) {
        m_queue.onTransactionEnded();
        throw;
    }
    m_queue.onTransactionEnded();
}

void TransactionAutomator::commitOrRollBack()
{
    if (m_database->isInTransaction())
        emit m_queue.aboutToCommit();
    writeWhatIsLate();
    if (!m_database->isInTransaction())
        return rollBack(); // as SQLite itself has done
    try {
        m_database->exec("COMMIT");
    } catch (const DataLayerException&) {
        // Even where SQLite has kept the writes: their clients are about to be told that they failed.
        rollBack();
        throw;
    }
}

void TransactionAutomator::rollBack()
{
    m_lateWrites.drop();
    m_queue.onRolledBack();
    if (m_database->isInTransaction())
        m_database->exec("ROLLBACK");
}

void TransactionAutomator::writeLater(qint64 rowId, qint64 size, LateWrites::Write write)
{
    ensureTransaction();
    if (m_lateWrites.put(rowId, std::move(write)))
        m_queue.onWritten(size);
}

void TransactionAutomator::writeWhatIsLate(std::optional<qint64> onlyRowId)
{
    if (m_lateWrites.isEmpty())
        return;
    if (!m_database->isInTransaction())
        return m_lateWrites.drop(); // with all else that SQLite itself has rolled back
    try {
        onlyRowId ? m_lateWrites.writeIfPutOff(*onlyRowId) : m_lateWrites.writeAll();
    } catch (const DataLayerException&) {
        // Their clients have an answer already, which waits for the commit.
        rollBack();
        throw;
    }
}

void TransactionAutomator::writeAllOrNothing(const std::function<void()>& write)
{
    ensureTransaction();
    writeWhatIsLate();
    const CommitQueue::Mark mark = m_queue.mark();
    m_database->exec("SAVEPOINT all_or_nothing");
    try {
        write();
        writeWhatIsLate();
        m_database->exec("RELEASE all_or_nothing");
    } catch (...) {
        undoWrites(mark);
        throw;
    }
}

void TransactionAutomator::undoWrites(CommitQueue::Mark since)
{
    m_lateWrites.drop();
    try {
        m_database->exec("ROLLBACK TO all_or_nothing; RELEASE all_or_nothing");
        m_queue.onRolledBack(since);
    } catch (const DataLayerException&) {
        // SQLite has dropped the savepoint with its transaction. One that was begun since holds the rest.
        rollBack();
    }
}

void TransactionAutomator::timerEvent(QTimerEvent*)
{
    try {
        commitTransaction();
    } catch (const DataLayerException& exception) {
        qCritical().noquote() << exception.toString();
    }
}
