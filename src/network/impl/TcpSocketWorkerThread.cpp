#include "network/impl/TcpSocketWorkerThread.h"

#include "diagnostics/ExecutionMonitor.h"
#include "network/EpollEventDispatcher.h"
#include "network/tls/OpenSslUtil.h"

#include <QScopeGuard>
#include <QSemaphore>

TcpSocketWorkerThread::TcpSocketWorkerThread(const QString& name, Mailbox* mainMailbox)
    : m_mainMailbox(mainMailbox)
{
    setObjectName(name + '-' + QString::number(quintptr(this), 16));
    setEventDispatcher(new EpollEventDispatcher);
    m_mailbox.moveToThread(this);
    start();
}

TcpSocketWorkerThread::~TcpSocketWorkerThread()
{
    // The task must not quit by itself: the thread could end, and delete its event dispatcher, while post()
    // is still waking that up.
    QSemaphore earlierTasksDone;
    m_mailbox.post([&earlierTasksDone] { earlierTasksDone.release(); });
    earlierTasksDone.acquire();
    quit();
    wait();
}

void TcpSocketWorkerThread::adopt(QObject* object, Mailbox::Task start)
{
    object->moveToThread(this);
    m_mailbox.post([this, object, start = std::move(start)] {
        object->setParent(m_parentOfAdopted);
        start();
    });
}

void TcpSocketWorkerThread::queueSlowTask(Mailbox::Task task)
{
    if (m_slowTasks.empty())
        m_mailbox.postFollowUp([this] { runNextSlowTask(); });
    m_slowTasks.push_back(std::move(task));
}

void TcpSocketWorkerThread::runNextSlowTask()
{
    const Mailbox::Task task = std::move(m_slowTasks.front());
    m_slowTasks.pop_front();
    if (!m_slowTasks.empty())
        m_mailbox.postFollowUp([this] { runNextSlowTask(); });
    task();
}

void TcpSocketWorkerThread::run()
{
    const auto afterTheLastSocket = qScopeGuard(OpenSslUtil::leaveCurrentThread);
    QObject parentOfAdopted;
    m_parentOfAdopted = &parentOfAdopted;

    // An exception ends the event loop, but the other sockets of the thread must still be served.
    while (ExecutionMonitor::execute([this] { exec(); }) != 0) {
    }
}
