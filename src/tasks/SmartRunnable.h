// A task for the thread pool that runs under the execution monitor and can be asked to stop by its id. The
// pool deletes a task when it has run, so whoever started it keeps the id and never a pointer.
//
//     m_taskId = task->smartRunnableId();
//     QThreadPool::globalInstance()->start(task);
//     ...
//     SmartRunnable::requestInterruption(m_taskId);
#pragma once

#include <QRunnable>

class SmartRunnable : public QRunnable
{
public:
    SmartRunnable();
    ~SmartRunnable() override;

    // Counted from 0 and never used twice.
    qint64 smartRunnableId() const { return m_id; }

    // For any thread; it does not wait. The id of no task, or of one that is gone, does no harm.
    static void requestInterruption(qint64 id);
    bool isInterruptionRequested() const;

    void run() final;

protected:
    // The work, unless the task was interrupted before its turn. It should ask isInterruptionRequested()
    // between its steps. An exception is logged and ends this task only.
    virtual void runMonitored() = 0;

private:
    const qint64 m_id;
};
