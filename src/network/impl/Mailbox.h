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

    // While tasks keep coming in crowds or follow-ups are left, one delivery goes on for so long. More of
    // them then share what the thread does once in each pass of the event loop, such as a commit.
    explicit Mailbox(int maxDeliveryMs = 0) : m_maxDeliveryMs(maxDeliveryMs) {}

    // A task must not destroy the mailbox.
    void post(Task task);

    // Does not wake the thread: the task runs before whatever is posted next, however late that is.
    void postUnhurried(Task task);
    void wakeUp();

    // From the mailbox's own thread: the task runs when the present batch is through, so that it can do once
    // what several tasks of the batch have asked for. A follow-up's own follow-ups wait for the next batch,
    // as a rule in the next pass of the event loop, which lets the sockets and timers of the thread have
    // their turn.
    void postFollowUp(Task task);

private:
    void deliver();
    void takePosted();
    void addToBatch(std::deque<Task>* tasks);
    void runBatch();

    const int m_maxDeliveryMs;

    QMutex m_mutex;
    std::deque<Task> m_posted;
    std::atomic<bool> m_isWakeUpPending = false;

    std::deque<Task> m_followUps;
    std::deque<Task> m_batch;
    bool m_areFollowUpsNext = false; // a batch is running that they follow at once, without a wake-up
};
