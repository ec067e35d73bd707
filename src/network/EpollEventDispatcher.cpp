/*
 * Runs the events of a thread over one epoll instance. A pass sends the posted events, tells the
 * system which sockets have changed, waits for a socket, the alarm or the next timer, and then
 * activates the ready sockets and after them the due timers. Registering a notifier only notes its
 * descriptor for the next pass. Handlers run inside a pass and may unregister sockets and timers,
 * so each is looked up again before its activation. The alarm is an eventfd through which wakeUp
 * ends a wait from another thread.
 */
#include "network/EpollEventDispatcher.h"

#include <QCoreApplication>
#include <QSocketNotifier>
#include <QVarLengthArray>

#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <unistd.h>

namespace {

// In the order of QSocketNotifier::Type. A hang-up or an error activates all three.
constexpr quint32 eventsOfType[] = {EPOLLIN, EPOLLOUT, EPOLLPRI};
constexpr quint32 FailureEvents = EPOLLHUP | EPOLLERR;

// If more are ready, the system gives the others in the next passes.
constexpr int MaxSocketsPerPass = 256;

constexpr int Forever = -1;

// On failure errno is left for the caller's message. The descriptor travels as the event's data,
// and epoll_wait hands it back in data.fd.
bool control(int epoll, int operation, int descriptor, quint32 events)
{
    epoll_event event{events, {.fd = descriptor}};
    return epoll_ctl(epoll, operation, descriptor, &event) == 0;
}

} // namespace

quint32 EpollEventDispatcher::Socket::wantedEvents() const
{
    // Notifiers for reading and writing together give EPOLLIN | EPOLLOUT; 0 means that no notifier
    // is left.
    quint32 events = 0;
    for (size_t type = 0; type < m_notifiers.size(); ++type)
        events |= m_notifiers[type] ? eventsOfType[type] : 0;
    return events;
}

EpollEventDispatcher::EpollEventDispatcher()
    : m_epoll(epoll_create1(EPOLL_CLOEXEC)),
      m_alarm(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK))
{
    // Edge-triggered, the alarm rings once for each write and need never be read.
    if (!control(m_epoll, EPOLL_CTL_ADD, m_alarm, EPOLLIN | EPOLLET))
        qFatal("Cannot create an event loop: %s", qPrintable(qt_error_string(errno)));
}

EpollEventDispatcher::~EpollEventDispatcher()
{
    close(m_alarm);
    close(m_epoll);
}

bool EpollEventDispatcher::processEvents(QEventLoop::ProcessEventsFlags flags)
{
    m_isInterrupted = false;
    // Cleared before the posted events are sent: a wake-up that comes while they run sets it
    // again, and the wait below then returns at once.
    m_isWakeUpPending = false;
    emit awake();
    QCoreApplication::sendPostedEvents();
    // A handler of a posted event may have interrupted the loop, which must then not go on to
    // block.
    if (m_isInterrupted)
        return false;
    // After the posted events, as their handlers may have switched notifiers on or off.
    watchChangedSockets();

    const bool mayWait = flags.testFlag(QEventLoop::WaitForMoreEvents);
    if (mayWait)
        emit aboutToBlock();

    // Each side sets its own flag before it reads the other's, so no wake-up falls between the two.
    m_isWaiting = true;
    const int timeoutMs = mayWait && !m_isWakeUpPending ? millisToNextTimer() : 0;
    epoll_event ready[MaxSocketsPerPass];
    const int readyCount = epoll_wait(m_epoll, ready, MaxSocketsPerPass, timeoutMs);
    m_isWaiting = false;

    // A failed wait, such as one broken off by a signal, gives -1: no socket is activated, but the
    // timers still get their turn. The alarm has no entry among the sockets, so activating it does
    // nothing.
    for (int i = 0; i < readyCount; ++i)
        activateSocket(ready[i].data.fd, ready[i].events);
    // The timers stand first, since a ready socket on the left of the || would keep them from
    // being run.
    return activateTimers() || readyCount > 0;
}

void EpollEventDispatcher::registerSocketNotifier(QSocketNotifier* notifier)
{
    const int descriptor = int(notifier->socket());
    m_socketsByDescriptor[descriptor].m_notifiers[notifier->type()] = notifier;
    // A descriptor may be noted several times; once the first has been handled, the others find
    // nothing to change.
    m_changedDescriptors.push_back(descriptor);
}

void EpollEventDispatcher::unregisterSocketNotifier(QSocketNotifier* notifier)
{
    const int descriptor = int(notifier->socket());
    const auto found = m_socketsByDescriptor.find(descriptor);
    // Its entry is already gone if the notifier is unregistered twice.
    if (found == m_socketsByDescriptor.end())
        return;
    Socket& socket = found->second;
    socket.m_notifiers[notifier->type()] = nullptr;
    if (socket.wantedEvents() != 0)
        return m_changedDescriptors.push_back(descriptor);

    // This cannot wait: by the end of the pass the number may be another socket's.
    if (socket.m_watchedEvents != 0)
        control(m_epoll, EPOLL_CTL_DEL, descriptor, 0);
    m_socketsByDescriptor.erase(found);
}

// Once a pass, because Qt switches a notifier on and off again around every write.
void EpollEventDispatcher::watchChangedSockets()
{
    for (const int descriptor : m_changedDescriptors) {
        const auto found = m_socketsByDescriptor.find(descriptor);
        // Its last notifier was unregistered after the change was noted.
        if (found == m_socketsByDescriptor.end())
            continue;
        Socket& socket = found->second;
        const quint32 wanted = socket.wantedEvents();
        // If a write notifier went on and off while the read notifier stayed, the wanted events
        // are EPOLLIN as before, and no system call is made.
        if (wanted == socket.m_watchedEvents)
            continue;
        // No watched events means that the descriptor is not in the epoll set yet, so it is added
        // rather than modified.
        if (control(m_epoll, socket.m_watchedEvents ? EPOLL_CTL_MOD : EPOLL_CTL_ADD, descriptor, wanted))
            socket.m_watchedEvents = wanted;
        else
            qCritical("Cannot watch a socket: %s", qPrintable(qt_error_string(errno)));
    }
    m_changedDescriptors.clear();
}

void EpollEventDispatcher::activateSocket(int descriptor, quint32 events)
{
    for (size_t type = 0; type < std::size(eventsOfType); ++type) {
        // EPOLLIN alone reaches only the read notifier, while EPOLLHUP reaches whichever of the
        // three exist.
        if (!(events & (eventsOfType[type] | FailureEvents)))
            continue;
        // Looked up each time: whoever was activated before may have closed it.
        const auto found = m_socketsByDescriptor.find(descriptor);
        if (found != m_socketsByDescriptor.end() && found->second.m_notifiers[type]) {
            QEvent event(QEvent::SockAct);
            QCoreApplication::sendEvent(found->second.m_notifiers[type], &event);
        }
    }
}

void EpollEventDispatcher::registerTimer(int timerId, qint64 intervalMs, Qt::TimerType type, QObject* object)
{
    // An id already in use is replaced, and its time starts anew from now.
    m_timersById.insert_or_assign(timerId, Timer{object, intervalMs, type, QDeadlineTimer(intervalMs)});
}

bool EpollEventDispatcher::unregisterTimer(int timerId)
{
    return m_timersById.erase(timerId) > 0;
}

bool EpollEventDispatcher::unregisterTimers(QObject* object)
{
    return std::erase_if(m_timersById, [&](const auto& entry) { return entry.second.m_object == object; })
           > 0;
}

QList<QAbstractEventDispatcher::TimerInfo> EpollEventDispatcher::registeredTimers(QObject* object) const
{
    QList<TimerInfo> infos;
    for (const auto& [timerId, timer] : m_timersById) {
        if (timer.m_object == object)
            infos.append(TimerInfo(timerId, int(timer.m_intervalMs), timer.m_type));
    }
    return infos;
}

int EpollEventDispatcher::remainingTime(int timerId)
{
    const auto found = m_timersById.find(timerId);
    // An overdue timer has 0 left; -1 is for an unknown id.
    return found != m_timersById.end() ? int(found->second.m_due.remainingTime()) : Forever;
}

int EpollEventDispatcher::millisToNextTimer() const
{
    // Without timers this remains, and its remaining time of -1 makes epoll_wait wait without
    // limit. An overdue timer gives 0, so the wait returns at once.
    QDeadlineTimer next(QDeadlineTimer::Forever);
    for (const auto& [timerId, timer] : m_timersById)
        next = std::min(next, timer.m_due);
    return int(next.remainingTime());
}

bool EpollEventDispatcher::activateTimers()
{
    const QDeadlineTimer now = QDeadlineTimer::current();
    // The ids are collected first because handlers may add and remove timers, which must not
    // happen under a running loop over the map.
    QVarLengthArray<int> dueIds;
    for (const auto& [timerId, timer] : m_timersById) {
        if (timer.m_due <= now)
            dueIds.append(timerId);
    }

    for (const int timerId : dueIds) {
        // One that fired before may have stopped this one, and another may have taken its id.
        const auto found = m_timersById.find(timerId);
        if (found == m_timersById.end() || found->second.m_due > now)
            continue;
        Timer& timer = found->second;
        // Set before the event is sent, because the handler may remove the timer and leave this
        // reference dangling. Counted from now, so missed ticks are not made up: with an interval
        // of 100 ms, a timer due at 100 but run at 130 is next due at 230.
        timer.m_due = now + timer.m_intervalMs;
        QTimerEvent event(timerId);
        QCoreApplication::sendEvent(timer.m_object, &event);
    }
    return !dueIds.isEmpty();
}

void EpollEventDispatcher::wakeUp()
{
    // Only the first call since the start of a pass can ring the alarm. If the loop is not
    // waiting, the pending flag is enough, since it is read before the wait and makes the timeout
    // 0.
    if (!m_isWakeUpPending.exchange(true) && m_isWaiting)
        eventfd_write(m_alarm, 1);
}

void EpollEventDispatcher::interrupt()
{
    // Set before the wake-up, so that the loop finds it once it is roused.
    m_isInterrupted = true;
    wakeUp();
}
