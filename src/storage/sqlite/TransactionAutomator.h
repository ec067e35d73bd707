// Puts all writes of one pass of the event loop into one transaction, so that no DAO deals with
// transactions and a burst of writes costs one flush of the disk. A power cut before the commit loses all of
// them, never some; nobody has heard of them then, thanks to the CommitQueue.
//
// Outside writeAllOrNothing, what succeeded before a failed statement is committed. But on a full
// or failing disk SQLite drops the whole transaction by itself. Whoever catches a DataLayerException must
// therefore forget what he remembers of the database.
#pragma once

#include "common/CommitQueue.h"
#include "storage/sqlite/LateWrites.h"

#include <QBasicTimer>

#include <optional>

class ReadLock;
class SQLiteDatabase;

class TransactionAutomator : public QObject
{
public:
    TransactionAutomator(SQLiteDatabase* database, ReadLock* readLock)
        : m_database(database),
          m_readLock(readLock)
    {
    }

    // Commits, and drops what waits in the queue. A failure is logged.
    ~TransactionAutomator() override;

    CommitQueue* commitQueue() { return &m_queue; }

    void ensureTransaction();

    // Does nothing when no transaction is open. If it throws, the writes are lost.
    void commitTransaction();

    void writeAllOrNothing(const std::function<void()>& write);

    // So many bytes, roughly. If the write fails when its time has come, all of the transaction is lost.
    void writeLater(qint64 rowId, qint64 size, LateWrites::Write write);
    void writeWhatIsLate(std::optional<qint64> onlyRowId = {});

private:
    void commitOrRollBack();
    void rollBack();
    void undoWrites(CommitQueue::Mark since);
    void timerEvent(QTimerEvent* event) override;

    SQLiteDatabase* m_database;
    ReadLock* m_readLock;
    CommitQueue m_queue;
    LateWrites m_lateWrites;
    QBasicTimer m_commitTimer;
};
