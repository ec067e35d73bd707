// Nothing leaves the process before the commit that it depends on. Whatever would (an answer, an event, a
// push, the removal of a file) is a task here: with no transaction open it runs at once, otherwise it waits
// and runs, in its order, when the transaction has ended.
//
//     engine->commitQueue()->afterCommit(this, [path] { QFile::remove(path); });
//
// What a task queues in turn runs within it, unless it writes: that opens the next transaction, for which
// the tasks behind it wait as well. All of it belongs to the thread of the database.
#pragma once

#include <QObject>
#include <QPointer>

#include <deque>
#include <functional>

class CommitQueue : public QObject
{
    Q_OBJECT

public:
    using Task = std::function<void()>;

    // If the writes so far are lost, `ifLost` runs in place of the task. Either may be empty, and neither
    // runs once the context has gone.
    void afterCommit(const QObject* context, Task task, Task ifLost = {});

    // For what depends on no write, but must not overtake what does.
    void inOrder(const QObject* context, Task task);

    // The commit writes all of it again and waits for the disk, so with many megabytes it should come soon.
    bool isCommitUrgent() const { return writtenSize() > 4'000'000; }
    qint64 writtenSize() const { return m_isTransactionOpen ? m_writtenSize : 0; }

    // The rest is for whoever runs the transactions.
    void onTransactionBegun()
    {
        m_isTransactionOpen = true;
        m_writtenSize = 0;
    }
    void onWritten(qint64 byteCount) { m_writtenSize += byteCount; }
    void onTransactionEnded();
    bool isTransactionOpen() const { return m_isTransactionOpen; }

    // The writes since the mark, or all of the transaction, have been undone. That takes effect at its end.
    using Mark = size_t;
    Mark mark() const { return m_takenCount + m_waiting.size(); } // grows with every task
    void onRolledBack(Mark since = 0);

signals:
    // The last moment to write something into the transaction. A receiver must not throw.
    void aboutToCommit();

    // Before the tasks that waited for them: whoever remembers anything of the database must forget it. A
    // receiver must neither write nor throw.
    void writesLost();

private:
    struct Entry
    {
        QPointer<const QObject> m_context;
        Task m_task;
        Task m_ifLost;
        bool m_dependsOnWrites = true; // until it is known what has become of them
    };

    void run(const Entry& entry);

    std::deque<Entry> m_waiting;
    size_t m_takenCount = 0;
    bool m_isTransactionOpen = false;
    qint64 m_writtenSize = 0;
    bool m_hasLostWrites = false;
};
