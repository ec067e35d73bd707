// Carries tasks from any thread to the thread that the mailbox lives in, where they run in the order of
// posting. Unlike queued calls, all that pile up before that thread gets to them cost one event and one
// wake-up.
#pragma once

#include <QMutex>
#include <QObject>

#include <atomic>
#include <deque>
#include <functional>

class Mailbox : public QObject
{
public:
    using Task = std::function<void()>;

    // A task must not destroy the mailbox.
    void post(Task task);

    // From the mailbox's own thread: the task runs when the present batch is through, so that it can do once
    // what several tasks of the batch have asked for. A follow-up's own follow-ups wait for the next pass of
    // the event loop, which lets the sockets and timers of the thread have their turn.
    void postFollowUp(Task task);

private:
    void wakeUp();
    void deliver();
    void addToBatch(std::deque<Task>* tasks);
    void runBatch();

    QMutex m_mutex;
    std::deque<Task> m_posted;
    std::atomic<bool> m_isWakeUpPending = false;

    std::deque<Task> m_followUps;
    std::deque<Task> m_batch;
    bool m_areFollowUpsNext = false;
};
