// The way from one connection to the main thread. Its tasks run in their order, but in turns with those of
// the other lanes, which the LongWorkScheduler hands out: however many a client has waiting, only one of them
// stands before another client's.
//
// After some milliseconds of work or a megabyte of answers a lane takes a break, so that the answers do not
// pile up faster than the connection's thread can encode them and the client reads them.
#pragma once

#include "network/impl/Mailbox.h"
#include "tasks/LongWorkScheduler.h"

#include <QQueue>

#include <memory>

class RequestLane : public std::enable_shared_from_this<RequestLane>
{
public:
    // The callback runs on the main thread when a break begins, and must see to it that endBreak is called.
    RequestLane(Mailbox* mainMailbox, LongWorkScheduler* turns, Mailbox::Task onBreak);

    // From the main thread, when it is known who the client is: all his connections have one account.
    void setAccount(const LongWorkScheduler::Account& account) { m_account = account; }

    // These from any thread.
    void post(Mailbox::Task task);
    void endBreak();

    // Past all that waits in the lane: the first takes a turn of the client's account, the second none.
    void postPastTheLane(Mailbox::Task task);
    void postAtOnce(Mailbox::Task task) { m_mainMailbox->post(std::move(task)); }

    // For a task that nobody waits for. It keeps its place in the lane but does not wake the main thread,
    // which comes to it when it is awake for something else, however late that is.
    void postUnhurried(Mailbox::Task task);

    // From the main thread, around work that goes on when the task that began it has ended: on other threads,
    // or in slices. While so much of it is unfinished, the lane stands still.
    static constexpr int MaxWorkAside = 4;
    void beginWorkAside(int weight = 1) { m_workAside += weight; }
    void endWorkAside(int weight = 1);

    // From the main thread, with the rough size of an answer that has been given.
    void countAnswer(qsizetype size) { m_answerSizeSinceBreak += size; }

private:
    void askForTurn(void (Mailbox::*post)(Mailbox::Task));
    void takeTurn();
    void work(QDeadlineTimer end);
    Mailbox::Task takeTask();
    bool isBreakDue() const;
    void goOn();

    Mailbox* const m_mainMailbox;
    LongWorkScheduler* const m_turns;
    LongWorkScheduler::Account m_account = std::make_shared<TimeAccount>();
    const Mailbox::Task m_onBreak;
    qint64 m_nanosecondsSinceBreak = 0;
    qint64 m_answerSizeSinceBreak = 0;
    bool m_hasWorkAsideEndedSinceBreak = false;
    int m_workAside = 0;
    bool m_isWaitingForWorkAside = false;

    QMutex m_mutex;
    QQueue<Mailbox::Task> m_tasks;
    bool m_isIdle = true;           // neither waiting for a turn, nor in one, nor on a break
    bool m_isTurnUnhurried = false; // it waits for a turn for which the main thread is not woken
};
