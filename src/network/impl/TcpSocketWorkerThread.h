// A thread that serves many sockets. It runs from its construction to its destruction, which carries out what
// has been posted and then deletes every object that the thread has adopted.
#pragma once

#include "network/impl/Mailbox.h"

#include <QThread>

class TcpSocketWorkerThread : public QThread
{
public:
    TcpSocketWorkerThread(const QString& name, Mailbox* mainMailbox);
    ~TcpSocketWorkerThread() override;

    // Moves an object without parent here, with its children, and then starts it.
    void adopt(QObject* object, Mailbox::Task start);

    // From this thread, for work of milliseconds: one such task runs in each pass of the event loop, so the
    // sockets are served in between however many there are.
    void queueSlowTask(Mailbox::Task task);

    Mailbox* mailbox() { return &m_mailbox; }

    // The way back to the thread that made this one.
    Mailbox* mainMailbox() const { return m_mainMailbox; }

private:
    void run() override;
    void runNextSlowTask();

    Mailbox m_mailbox;
    Mailbox* m_mainMailbox;
    QObject* m_parentOfAdopted = nullptr;
    std::deque<Mailbox::Task> m_slowTasks;
};
