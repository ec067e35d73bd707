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

void TransactionAutomator::timerEvent(QTimerEvent*)
{
    commitTransaction();
}
