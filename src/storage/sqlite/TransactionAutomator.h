// Puts all writes of one pass of the event loop into one transaction, so that no DAO deals with
// transactions and a burst of writes costs one flush of the disk. A power cut before the commit loses all of
// them, never some.
//
// Outside writeAllOrNothing, what succeeded before a failed statement is committed. But on a full
// or failing disk SQLite drops the whole transaction by itself. Whoever catches a DataLayerException must
// therefore forget what he remembers of the database.
#pragma once

#include <QBasicTimer>
#include <QObject>

#include <functional>

class SQLiteDatabase;

class TransactionAutomator : public QObject
{
public:
    explicit TransactionAutomator(SQLiteDatabase* database) : m_database(database) {}

    // Commits. A failure is logged.
    ~TransactionAutomator() override;

    void ensureTransaction();

    // Does nothing when no transaction is open. Called by the timer, it throws into the delivery of that
    // event, where the application catches it.
    void commitTransaction();

    void writeAllOrNothing(const std::function<void()>& write);

private:
    void undoWrites();
    void timerEvent(QTimerEvent* event) override;

    SQLiteDatabase* m_database;
    QBasicTimer m_commitTimer;
};
