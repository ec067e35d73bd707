#include "tasks/ConnectionThread.h"

#include "diagnostics/ExecutionMonitor.h"

#include <QCoreApplication>
#include <QDebug>

#include <atomic>
#include <csignal>
#include <thread>

#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

std::atomic<int> runningCount = 0;

// The libraries tear themselves down when the process exits, so threads that were cut get a moment to leave
// them. Only one that is looking up a name needs longer, and is left behind.
void letThreadsEnd()
{
    const auto limit = std::chrono::steady_clock::now() + 500ms;
    while (runningCount > 0 && std::chrono::steady_clock::now() < limit)
        std::this_thread::sleep_for(1ms);
}

// A write to a connection that was cut must fail, not end the process.
void blockBrokenPipeSignal()
{
    sigset_t signalSet;
    sigemptyset(&signalSet);
    sigaddset(&signalSet, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &signalSet, nullptr);
}

} // namespace

bool ConnectionThread::Link::watchSocket(int socket)
{
    const std::lock_guard lock(m_mutex);
    const int duplicate = m_receiver ? fcntl(socket, F_DUPFD_CLOEXEC, 0) : -1;
    if (duplicate < 0)
        return false;
    m_sockets.append(duplicate);
    return true;
}

void ConnectionThread::Link::releaseSockets()
{
    const std::lock_guard lock(m_mutex);
    for (const int socket : std::exchange(m_sockets, {}))
        close(socket);
}

bool ConnectionThread::Link::pause(std::chrono::milliseconds duration)
{
    std::unique_lock lock(m_mutex);
    return !m_wasCut.wait_for(lock, duration, [this] { return m_receiver == nullptr; });
}

void ConnectionThread::Link::post(std::function<void()> task)
{
    const std::lock_guard lock(m_mutex);
    if (m_receiver)
        QMetaObject::invokeMethod(m_receiver, std::move(task), Qt::QueuedConnection);
}

void ConnectionThread::Link::cut()
{
    const std::lock_guard lock(m_mutex);
    m_receiver = nullptr;
    for (const int socket : std::as_const(m_sockets))
        shutdown(socket, SHUT_RDWR);
    m_wasCut.notify_all();
}

ConnectionThread::ConnectionThread() : m_link(std::make_shared<Link>())
{
    m_link->m_receiver = &m_receiver;

    static std::once_flag once;
    std::call_once(once, qAddPostRoutine, letThreadsEnd);
}

ConnectionThread::~ConnectionThread()
{
    m_link->cut();
}

bool ConnectionThread::start(std::function<void(Link&)> dialogue)
{
    ++runningCount;
    try {
        std::thread([link = m_link, dialogue = std::move(dialogue)] {
            blockBrokenPipeSignal();
            ExecutionMonitor::execute([&] { dialogue(*link); });
            link->releaseSockets();
            --runningCount;
        }).detach();
        return true;
    } catch (const std::system_error& error) {
        --runningCount;
        qCritical() << "Cannot start a thread:" << error.what();
        return false;
    }
}
